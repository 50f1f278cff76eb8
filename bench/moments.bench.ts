import type { Page } from '@playwright/test'
import type { BuiltApp, Person } from './builtApp'
import type { Measure } from './run'
import { withBuiltApp } from './builtApp'

const MOMENTS = 1000
const FLIGHTS = 450
/** The same stretch costs the same each time; whatever else the machine does only adds to it. */
const ROUNDS = 3
const FRAMES = 2
/** As fast as a finger can throw a list */
const STEP_PX = 120
const MOST_PICTURES = 100
const LONGEST_MS = 50
const FRAME_MS = 1000 / 60

/** A finger flies towards the oldest moment, or back, for some frames. Answers how many pictures there were. */
const fly = (page: Page, step: number) => page.evaluate(([step, frames]) => new Promise<number>((resolve) => {
  const scroller = document.querySelector('[data-page="pages/album/index"] .scroller')!
  let left = frames
  const frame = () => {
    scroller.scrollTop += step
    if (left--)
      requestAnimationFrame(frame)
    else
      resolve(document.querySelectorAll('.grid img').length)
  }
  requestAnimationFrame(frame)
}), [step, FRAMES] as const)

async function flight({ dev, browserOf }: BuiltApp): Promise<Measure[]> {
  const person = await dev<Person>('/dev/user', { telephone: '13920000001', name: '林夏' })
  await dev('/dev/fill', { userId: person.user.id, moments: MOMENTS })
  const page = await (await browserOf(person)).newPage()
  await page.goto('/#/pages/album/index')
  await page.getByRole('article').first().waitFor()
  while (!await page.getByText('没有更多了~').isVisible()) {
    await page.evaluate(() => document.querySelector('[data-page="pages/album/index"] .scroller')!.scrollBy(0, 1e6))
    await page.waitForTimeout(50)
  }

  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })
  const worked = async () => {
    const { metrics } = await devtools.send('Performance.getMetrics')
    return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000
  }
  const work = Array.from({ length: FLIGHTS }, () => Infinity)
  let pictures = 0
  for (let round = 0; round < ROUNDS; round++) {
    await page.evaluate(() => document.querySelector('[data-page="pages/album/index"] .scroller')!.scrollBy(0, 1e6))
    await page.waitForTimeout(500)
    for (let at = 0; at < FLIGHTS; at++) {
      const before = await worked()
      pictures = Math.max(pictures, await fly(page, -STEP_PX))
      work[at] = Math.min(work[at], await worked() - before)
    }
  }
  return [
    { name: 'the work for a frame while 1,000 moments fly by, beside the time that it has', value: work.reduce((sum, one) => sum + one) / FLIGHTS / FRAMES, yardstick: FRAME_MS, limit: 1 },
    { name: `the most work for ${FRAMES} frames in a row, beside what a single one may take`, value: Math.max(...work), yardstick: LONGEST_MS, limit: 1 },
    { name: 'pictures in the document meanwhile', value: pictures, yardstick: MOST_PICTURES, limit: 1, unit: 'pictures' },
  ]
}

export default (): Promise<Measure[]> => withBuiltApp(flight)
