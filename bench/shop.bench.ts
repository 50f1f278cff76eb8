import type { BuiltApp, Person } from './builtApp'
import type { Measure } from './run'
import { withBuiltApp } from './builtApp'
import { AS_ON_PHONES, lateFrames } from './lateFrames'
import { longestWork } from './longestWork'

const GOODS = 2000
const SHOP = { shopId: 1, name: '山野集' }
/** A frame that takes longer is seen. */
const SEEN_MS = 50
const FLIGHT_MS = 4000
const SLOWED = 4
/** In px a second */
const SPEED = 3000

async function measure({ dev, browserOf }: BuiltApp): Promise<Measure[]> {
  await dev('/dev/shop/stock', { shopId: SHOP.shopId, count: GOODS })
  const page = await (await browserOf(await dev<Person>('/dev/signIn', { userId: 1 }))).newPage()
  await page.goto(`/#/pages/live_goods/goods_search?search=${encodeURIComponent(SHOP.name)}`)
  const scroller = page.locator('[data-page="pages/live_goods/goods_search"] > [data-scroller]')
  await scroller.locator('li').first().waitFor()

  // The whole result is fetched first, page by page, as a finger does it.
  await scroller.evaluate(async (element, count) => {
    const rows = () => Number.parseFloat(element.querySelector('ul')!.style.height) / element.querySelector('li')!.clientHeight
    while (rows() < count / 2) {
      element.scrollTop = element.scrollHeight
      await new Promise(resolve => setTimeout(resolve, 20))
    }
    element.scrollTop = 0
  }, GOODS)
  await page.waitForTimeout(1000)

  const late = scroller.evaluate((element, duration) => new Promise<number>((resolve) => {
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
  }), FLIGHT_MS)
  // Whatever else the browser does, such as tidying its memory, only adds to it.
  const longest = [await longestWork(scroller, FLIGHT_MS), await longestWork(scroller), await longestWork(scroller)]
  const pictures = await late
  await scroller.evaluate(element => element.scrollTop = 0)
  return [
    { name: `late frames while ${GOODS} goods fly by, slowed to a quarter`, value: await lateFrames(scroller, SLOWED, SPEED), yardstick: 1, limit: 1, unit: 'frames' },
    { name: `the longest work while ${GOODS} goods fly by`, value: Math.min(...longest), yardstick: SEEN_MS, limit: 1 },
    { name: 'goods that were seen before their pictures', value: pictures, yardstick: 1, limit: 0, unit: 'goods' },
  ]
}

export default (): Promise<Measure[]> => withBuiltApp(measure, [AS_ON_PHONES])
