/*
 * Drives the timeout with fake timers, so that no real time passes.
 */
import { expect, it, vi } from 'vitest'
import { withStallTimeout } from './stallTimeout'

it('lets work continue while there is progress, and aborts it when it stalls', async () => {
  vi.useFakeTimers()
  const ended = vi.fn()
  let step = () => {}
  const work = withStallTimeout(1000, (moved, signal) => {
    step = moved
    signal.addEventListener('abort', ended)
    return new Promise(() => {})
  })
  // Attached before the clock moves, so that the rejection already has a handler when it occurs.
  const failed = expect(work).rejects.toThrow('nothing moves')
  // Five steps take 4500 ms, but each restarts the 1000 ms limit.
  for (let second = 0; second < 5; second++) {
    await vi.advanceTimersByTimeAsync(900)
    step()
  }
  expect(ended).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1000)
  await failed
  expect(ended).toHaveBeenCalled()
})
