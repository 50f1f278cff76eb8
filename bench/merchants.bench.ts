/*
 * Compares the main-thread time of dragging a crowded map with that of dragging a sparse one. It
 * fills a city with merchants, opens one signed-in page for each map, and drags both in turn in
 * every round. The page with few merchants supplies the yardstick, so a slow machine affects both
 * numbers. Signing in and zooming happen before the rounds and aren't timed.
 */
import type { Page } from '@playwright/test'
import type { BuiltApp, Person } from './builtApp'
import type { Measure } from './run'
import { withBuiltApp } from './builtApp'
import { measureMedians } from './measureMedians'

const MANY = 1000
const ROUNDS = 5

/** Drags the map back and forth, and returns how long the page's main thread was busy, in milliseconds. */
async function measureDragging(page: Page): Promise<number> {
  const devtools = await page.context().newCDPSession(page)
  // With threadTicks, TaskDuration counts CPU time instead of elapsed time, so idle waiting adds
  // next to nothing.
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })
  const readCpuTime = async () => (await devtools.send('Performance.getMetrics')).metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000
  const before = await readCpuTime()
  for (const way of [1, -1]) {
    await page.mouse.move(200, 300)
    await page.mouse.down()
    await page.mouse.move(200 + way * 60, 300 + way * 90, { steps: 20 })
    await page.mouse.up()
    // The pause is inside the measured span, so work that goes on after the release counts too.
    await page.waitForTimeout(700)
  }
  const took = await readCpuTime() - before
  await devtools.detach()
  return took
}

async function measure({ dev, openBrowserOf }: BuiltApp): Promise<Measure[]> {
  await dev('/dev/merchants/fill', { city: '成都市', count: MANY })
  /** Opens the map of a city by zooming in from the whole country. */
  async function openCity(label: string, userId: number): Promise<Page> {
    const context = await openBrowserOf(await dev<Person>('/dev/signIn', { userId }))
    await context.grantPermissions(['geolocation'])
    await context.setGeolocation({ latitude: 30.2741, longitude: 120.1505 })
    const page = await context.newPage()
    await page.goto('/')
    await page.locator('[role=tabpanel] li').first().waitFor()
    await page.locator('.mask[aria-busy]').waitFor({ state: 'hidden' })
    // The changed query forces a full page load; a new hash alone would keep the document.
    await page.goto('/?map#/pages/merchant/merchant_gps')
    // The map starts around the user, so "看全国" zooms out to the whole country first.
    await page.locator('.marker img[src*=store_pin]').first().waitFor()
    await page.getByRole('button', { name: '看全国' }).click()
    for (const _ of ['province', 'city']) {
      await page.locator('.marker', { hasText: label }).first().click()
      await page.waitForTimeout(1500)
    }
    await page.locator('.marker img[src*=store_pin]').first().waitFor()
    return page
  }
  const few = await openCity('7 个商户', 1)
  // The marker has to show 1000 filled merchants plus 4 others, so 1004, at province and city
  // level alike.
  const many = await openCity(`${MANY + 4} 个商户`, 4)
  const measured = await measureMedians(ROUNDS, async () => {
    await few.bringToFront()
    const yardstick = await measureDragging(few)
    await many.bringToFront()
    return [yardstick, await measureDragging(many)]
  })
  return [{ name: 'moving a map of 1000 merchants, beside one of 7', ...measured, limit: 3 }]
}

export default (): Promise<Measure[]> => withBuiltApp(measure)
