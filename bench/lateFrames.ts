import type { Locator } from '@playwright/test'

/** Who waits longer for the next picture sees a list stumble: three frames of a screen that shows sixty a second, as its clock rounds them. */
const SEEN_MS = 50.1
const FLIGHT_MS = 4000
/** Whatever else the machine does only adds to a flight: the best counts, and one in which nothing was late ends the search for it. */
const MOST_FLIGHTS = 8

/** For browsers in which lists fly: a scroller is moved by the graphics processor, as on every phone. */
export const AS_ON_PHONES = '--enable-prefer-compositing-to-lcd-text'

/** Frames that come late on a page whose thread is slowed so many times, while something else goes on or a finger flies. */
export async function lateFrames(scroller: Locator, slowed: number, speed: number, during: () => Promise<unknown> = async () => {}): Promise<number> {
  const page = scroller.page()
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: slowed })
  let best = Infinity
  for (let flight = 0; flight < MOST_FLIGHTS && best > 0; flight++) {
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
    }), { speed, seen: SEEN_MS, duration: FLIGHT_MS })
    await during()
    best = Math.min(best, await counting)
    await page.waitForTimeout(1000)
  }
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: 1 })
  await devtools.detach()
  return best
}
