import type { CaptchaPuzzle } from '@/wire/captcha'
import { randomBytes } from 'node:crypto'
import { now } from '../clock'
import { runFairly } from '../fairQueue'
import { Refusal } from '../refusal'
import { drawPuzzle, HEIGHT, SIZE, WIDTH } from './puzzle'

const LIFE_MS = 5 * 60_000
const TOLERANCE = 5

/** Where the pieces of the open puzzles belong, and the results that nobody has used. */
const open = new Map<string, { left: number, until: number }>()
const passed = new Map<string, number>()

const newKey = () => randomBytes(18).toString('base64url')

export async function makeCaptcha(address: string): Promise<CaptchaPuzzle> {
  const { left, ...puzzle } = await runFairly(address, drawPuzzle)
  for (const [id, { until }] of open) {
    if (until < now())
      open.delete(id)
  }
  for (const [param, until] of passed) {
    if (until < now())
      passed.delete(param)
  }
  const id = newKey()
  open.set(id, { left, until: now() + LIFE_MS })
  return { id, width: WIDTH, height: HEIGHT, size: SIZE, ...puzzle }
}

/** Where the piece of an open puzzle belongs, for tests that can't see */
export const solutionOf = (id: string) => open.get(id)?.left

function passCaptcha(): string {
  const param = newKey()
  passed.set(param, now() + LIFE_MS)
  return param
}

export function solveCaptcha(id: string, left: number): string {
  const puzzle = open.get(id)
  open.delete(id)
  if (!puzzle || puzzle.until < now() || Math.abs(puzzle.left - left) > TOLERANCE)
    throw new Refusal('验证失败，请重试')
  return passCaptcha()
}

/** Each result opens one door. */
export function takeCaptcha(param: string): void {
  const until = passed.get(param) ?? 0
  passed.delete(param)
  if (until < now())
    throw new Refusal('请先完成安全验证')
}
