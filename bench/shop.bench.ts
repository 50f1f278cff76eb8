/*
 * Checks how smoothly a long search result of goods scrolls: late frames, the longest task, and
 * pictures that come into view unloaded. The page first loads the whole result, so that fetching
 * more of it doesn't disturb the measurements. A watcher inside the page looks for unfinished
 * pictures while the first longest-task round runs, and late frames are counted last, from the top
 * again.
 */
import type { BuiltApp, Person } from './builtApp'
import type { Measure } from './run'
import { withBuiltApp } from './builtApp'
import { countLateFrames, SCROLL_ON_GPU } from './countLateFrames'
import { longestTaskWhileScrolling } from './longestWork'

const GOODS = 2000
const SHOP = { shopId: 1, name: '山野集' }
/** The longest frame, in milliseconds, that users don't notice */
const NOTICEABLE_MS = 50
const SCROLL_MS = 4000
const SLOWDOWN = 4
/** Scroll speed in px per second */
const SCROLL_SPEED = 3000

async function measure({ dev, openBrowserOf }: BuiltApp): Promise<Measure[]> {
  await dev('/dev/shop/stock', { shopId: SHOP.shopId, count: GOODS })
  const page = await (await openBrowserOf(await dev<Person>('/dev/signIn', { userId: 1 }))).newPage()
  await page.goto(`/#/pages/live_goods/goods_search?search=${encodeURIComponent(SHOP.name)}`)
  const scroller = page.locator('[data-page="pages/live_goods/goods_search"] > [data-scroller]')
  await scroller.locator('li').first().waitFor()

  // Loads all pages of the result first by scrolling to the end.
  await scroller.evaluate(async (element, count) => {
    const rows = () => Number.parseFloat(element.querySelector('ul')!.style.height) / element.querySelector('li')!.clientHeight
    // This counts two goods to a row, so 2000 goods need 1000 rows. The rows follow from the
    // list's inline height: 250,000 px at 250 px each would make 1000.
    while (rows() < count / 2) {
      element.scrollTop = element.scrollHeight
      await new Promise(resolve => setTimeout(resolve, 20))
    }
    element.scrollTop = 0
  }, GOODS)
  await page.waitForTimeout(1000)

  // Not awaited here, because it has to watch during the scrolling that starts below.
  const visibleBeforeLoaded = scroller.evaluate((element, duration) => new Promise<number>((resolve) => {
    // A set of addresses counts a picture once, however many frames it is missing.
    const missing = new Set<string>()
    const start = performance.now()
    const look = () => {
      const { top, bottom } = element.getBoundingClientRect()
      for (const image of element.querySelectorAll('img')) {
        const place = image.getBoundingClientRect()
        if (!image.complete && place.top < bottom && place.bottom > top)
          missing.add(image.src)
      }
      if (performance.now() - start > duration)
        resolve(missing.size)
      else
        requestAnimationFrame(look)
    }
    look()
  }), SCROLL_MS)
  // Other load, such as garbage collection, only makes results worse, so the best round counts.
  const longest = [await longestTaskWhileScrolling(scroller, SCROLL_MS), await longestTaskWhileScrolling(scroller), await longestTaskWhileScrolling(scroller)]
  const pictures = await visibleBeforeLoaded
  await scroller.evaluate(element => element.scrollTop = 0)
  // With a yardstick of 1 the ratio is the count, so a limit of 0 fails on a single unloaded
  // picture.
  return [
    { name: `late frames while ${GOODS} goods fly by, slowed to a quarter`, value: await countLateFrames(scroller, SLOWDOWN, SCROLL_SPEED), yardstick: 1, limit: 1, unit: 'frames' },
    { name: `the longest work while ${GOODS} goods fly by`, value: Math.min(...longest), yardstick: NOTICEABLE_MS, limit: 1 },
    { name: 'goods that were seen before their pictures', value: pictures, yardstick: 1, limit: 0, unit: 'goods' },
  ]
}

export default (): Promise<Measure[]> => withBuiltApp(measure, [SCROLL_ON_GPU])
