/*
 * Measures the main-thread work of scrolling through a long album, and how many pictures the
 * document holds meanwhile. It first scrolls down until everything is loaded, then goes up from
 * the end several times in small steps, reading the CPU time around each step. Results are merged
 * across rounds by step index, so each round has to start at the same place.
 */
import type { Page } from '@playwright/test'
import type { BuiltApp, Person } from './builtApp'
import type { Measure } from './run'
import { withBuiltApp } from './builtApp'

const MOMENTS = 1000
/**
 * 450 steps of 2 frames at 120 px cover up to 108,000 px per round.
 */
const SCROLL_STEPS = 450
/**
 * Every round scrolls over the same moments. Other load only makes results worse, so the best time of each step counts.
 */
const ROUNDS = 3
const FRAMES_PER_STEP = 2
/** The distance scrolled in each frame: as fast as a finger can scroll */
const STEP_PX = 120
const MAX_PICTURES = 100
const MAX_STEP_MS = 50
const FRAME_MS = 1000 / 60

/** Scrolls for some frames, towards older or newer moments. Returns the number of pictures in the document. */
const scrollFrames = (page: Page, step: number) => page.evaluate(([step, frames]) => new Promise<number>((resolve) => {
  const scroller = document.querySelector('[data-page="pages/album/index"] .scroller')!
  let left = frames
  const frame = () => {
    scroller.scrollTop += step
    // Needs at least 1 frame: from 0 the countdown would go on to -1 and never resolve.
    if (--left)
      requestAnimationFrame(frame)
    else
      resolve(document.querySelectorAll('.grid img').length)
  }
  requestAnimationFrame(frame)
}), [step, FRAMES_PER_STEP] as const)

async function measureScrolling({ dev, openBrowserOf }: BuiltApp): Promise<Measure[]> {
  const person = await dev<Person>('/dev/user', { telephone: '13920000001', name: '林夏' })
  await dev('/dev/fill', { userId: person.user.id, moments: MOMENTS })
  const page = await (await openBrowserOf(person)).newPage()
  await page.goto('/#/pages/album/index')
  await page.getByRole('article').first().waitFor()
  // Loading must be over before measuring, or arriving moments would add work and move the end
  // where rounds start. Each jump of 1e6 px stops at the current end.
  while (!await page.getByText('没有更多了~').isVisible()) {
    await page.evaluate(() => document.querySelector('[data-page="pages/album/index"] .scroller')!.scrollBy(0, 1e6))
    await page.waitForTimeout(50)
  }

  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })
  const readCpuTime = async () => {
    const { metrics } = await devtools.send('Performance.getMetrics')
    return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000
  }
  const work = Array.from({ length: SCROLL_STEPS }, () => Infinity)
  let pictures = 0
  for (let round = 0; round < ROUNDS; round++) {
    await page.evaluate(() => document.querySelector('[data-page="pages/album/index"] .scroller')!.scrollBy(0, 1e6))
    await page.waitForTimeout(500)
    for (let at = 0; at < SCROLL_STEPS; at++) {
      const before = await readCpuTime()
      pictures = Math.max(pictures, await scrollFrames(page, -STEP_PX))
      // Keeps the least of the rounds: 9, 6 and 14 ms leave 6. The initial Infinity gives way to
      // the first result.
      work[at] = Math.min(work[at], await readCpuTime() - before)
    }
  }
  // A sum of 9000 ms gives 9000 / 450 / 2 = 10 ms per frame, a ratio of 0.6 to 16.67 ms.
  return [
    { name: 'the work for a frame while 1,000 moments fly by, beside the time that it has', value: work.reduce((sum, one) => sum + one) / SCROLL_STEPS / FRAMES_PER_STEP, yardstick: FRAME_MS, limit: 1 },
    { name: `the most work for ${FRAMES_PER_STEP} frames in a row, beside what a single one may take`, value: Math.max(...work), yardstick: MAX_STEP_MS, limit: 1 },
    { name: 'pictures in the document meanwhile', value: pictures, yardstick: MAX_PICTURES, limit: 1, unit: 'pictures' },
  ]
}

export default (): Promise<Measure[]> => withBuiltApp(measureScrolling)
