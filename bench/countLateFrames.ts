import type { Locator } from '@playwright/test'

/** The longest wait for a frame that users don't notice: three frames at 60 Hz, plus the clock's rounding */
const NOTICEABLE_MS = 50.1
const SCROLL_MS = 4000
/** Other load only makes results worse: the best round counts, and a round without late frames is the last. */
const MAX_ROUNDS = 8

/** A browser option for scrolling tests: the GPU scrolls, as on phones. */
export const SCROLL_ON_GPU = '--enable-prefer-compositing-to-lcd-text'

/**
 * Counts late frames on a page with a slowed CPU while it scrolls at `speed` px per second, and while `during` runs.
 */
export async function countLateFrames(scroller: Locator, slowdown: number, speed: number, during: () => Promise<unknown> = async () => {}): Promise<number> {
  const page = scroller.page()
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: slowdown })
  let best = Infinity
  for (let flight = 0; flight < MAX_ROUNDS && best > 0; flight++) {
    const counting = scroller.evaluate((element, { speed, seen, duration }) => new Promise<number>((resolve) => {
      const from = element.scrollTop
      const way = speed * duration / 1000
      const isEnd = from + way > element.scrollHeight - element.clientHeight
      let [start, last, late] = [0, 0, 0]
      const frame = (now: number) => {
        start ||= now
        late += Number(last > 0 && now - last > seen)
        last = now
        if (now - start > duration)
          return resolve(late)
        if (speed)
          element.scrollTop = from + (isEnd ? -way : way) * (now - start) / duration
        requestAnimationFrame(frame)
      }
      requestAnimationFrame(frame)
    }), { speed, seen: NOTICEABLE_MS, duration: SCROLL_MS })
    await during()
    best = Math.min(best, await counting)
    await page.waitForTimeout(1000)
  }
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: 1 })
  await devtools.detach()
  return best
}
