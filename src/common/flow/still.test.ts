/*
 * Checks on a fake clock that only a pause, not the total duration, ends the work.
 */
import { expect, it, vi } from 'vitest'
import { untilStill } from './still'

it('lets work go on as long as something moves, and stops it when nothing does', async () => {
  vi.useFakeTimers()
  const ended = vi.fn()
  let step = () => {}
  const work = untilStill(1000, (moved, signal) => {
    step = moved
    signal.addEventListener('abort', ended)
    // Never settles, so only the time limit can end the race.
    return new Promise(() => {})
  })
  const failed = expect(work).rejects.toThrow('nothing moves')
  for (let second = 0; second < 5; second++) {
    await vi.advanceTimersByTimeAsync(900)
    step()
  }
  expect(ended).not.toHaveBeenCalled()
  // A full 1000 ms since the last step lets the timer fire.
  await vi.advanceTimersByTimeAsync(1000)
  await failed
  expect(ended).toHaveBeenCalled()
})
