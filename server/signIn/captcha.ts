import type { CaptchaPuzzle } from '@/wire/captcha'
import { randomBytes } from 'node:crypto'
import { now } from '../clock'
import { runFairly } from '../fairQueue'
import { Refusal } from '../refusal'
import { drawPuzzle, HEIGHT, SIZE, WIDTH } from './puzzle'

const LIFE_MS = 5 * 60_000
const TOLERANCE = 5

/** Open puzzles with the right position of the piece, and the unused results of solved ones */
const openPuzzles = new Map<string, { left: number, until: number }>()
const unusedResults = new Map<string, number>()

const newKey = () => randomBytes(18).toString('base64url')

export async function createCaptcha(address: string): Promise<CaptchaPuzzle> {
  const { left, ...puzzle } = await runFairly(address, drawPuzzle)
  for (const [id, { until }] of openPuzzles) {
    if (until < now())
      openPuzzles.delete(id)
  }
  for (const [param, until] of unusedResults) {
    if (until < now())
      unusedResults.delete(param)
  }
  const id = newKey()
  openPuzzles.set(id, { left, until: now() + LIFE_MS })
  return { id, width: WIDTH, height: HEIGHT, size: SIZE, ...puzzle }
}

/** The right position of an open puzzle's piece, for tests */
export const captchaSolutionOf = (id: string) => openPuzzles.get(id)?.left

function passCaptcha(): string {
  const param = newKey()
  unusedResults.set(param, now() + LIFE_MS)
  return param
}

export function solveCaptcha(id: string, left: number): string {
  const puzzle = openPuzzles.get(id)
  openPuzzles.delete(id)
  if (!puzzle || puzzle.until < now() || Math.abs(puzzle.left - left) > TOLERANCE)
    throw new Refusal('验证失败，请重试')
  return passCaptcha()
}

/** Checks the result of a solved captcha and uses it up. */
export function consumeCaptcha(param: string): void {
  const until = unusedResults.get(param) ?? 0
  unusedResults.delete(param)
  if (until < now())
    throw new Refusal('请先完成安全验证')
}
