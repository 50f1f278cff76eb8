import type { CaptchaPuzzle } from '@/wire/captcha'
import { randomBytes } from 'node:crypto'
import { now } from '../clock'
import { runFairly } from '../fairQueue'
import { Refusal } from '../refusal'
import { drawPuzzle, PIECE_SIZE, PUZZLE_HEIGHT, PUZZLE_WIDTH } from './puzzle'

const VALID_MS = 5 * 60_000
const TOLERANCE_PX = 5

/**
 * Unsolved puzzles with the right position of their piece, and the results of solved ones that no request has used yet
 */
const openPuzzles = new Map<string, { left: number, until: number }>()
const unusedProofs = new Map<string, number>()

const createKey = () => randomBytes(18).toString('base64url')

export async function createCaptcha(address: string): Promise<CaptchaPuzzle> {
  const { left, ...puzzle } = await runFairly(address, drawPuzzle)
  for (const [id, { until }] of openPuzzles) {
    if (until < now())
      openPuzzles.delete(id)
  }
  for (const [param, until] of unusedProofs) {
    if (until < now())
      unusedProofs.delete(param)
  }
  const id = createKey()
  openPuzzles.set(id, { left, until: now() + VALID_MS })
  return { id, width: PUZZLE_WIDTH, height: PUZZLE_HEIGHT, size: PIECE_SIZE, ...puzzle }
}

/** Returns the right position of an unsolved puzzle's piece, so that tests can solve it. */
export const captchaSolutionOf = (id: string) => openPuzzles.get(id)?.left

function createCaptchaProof(): string {
  const param = createKey()
  unusedProofs.set(param, now() + VALID_MS)
  return param
}

/**
 * Checks where the user has moved the puzzle's piece; throws if that is wrong. Returns the result that the app sends
 * with its next request, as a proof.
 */
export function exchangeSolutionForProof(id: string, left: number): string {
  const puzzle = openPuzzles.get(id)
  openPuzzles.delete(id)
  if (!puzzle || puzzle.until < now() || Math.abs(puzzle.left - left) > TOLERANCE_PX)
    throw new Refusal('验证失败，请重试')
  return createCaptchaProof()
}

/** Throws unless `param` is the result of a solved captcha. Each result is valid once. */
export function redeemCaptchaProof(param: string): void {
  const until = unusedProofs.get(param) ?? 0
  unusedProofs.delete(param)
  if (until < now())
    throw new Refusal('请先完成安全验证')
}
