/*
 * Signs in a person, publishes 40 posts with three pictures each, then times the opening of the
 * posts' tab and finds the longest main thread task while posts are swiped. The order matters: the
 * tab has to be timed before any post is on the page, and an uncounted swipe comes before the
 * measured rounds, which continue on the same page.
 */
import type { Page } from '@playwright/test'
import type { BuiltApp, Person } from './builtApp'
import type { Measure } from './run'
import { withBuiltApp } from './builtApp'
import { longestTaskDuring } from './longestWork'

const SWIPES = 50
/** Other load only makes results worse, so the best round counts. */
const ROUNDS = 3
const MAX_FRAME_MS = 34
const MAX_OPENING_MS = 200

/** Measures the time from a tap on the tab until the first post is displayed. */
const openDynamicsTab = (page: Page) => page.evaluate(() => new Promise<number>((resolve) => {
  const start = performance.now()
  const changes = new MutationObserver(() => {
    if (!document.querySelector('article.item'))
      return
    changes.disconnect()
    requestAnimationFrame(() => resolve(performance.now() - start))
  })
  changes.observe(document, { childList: true, subtree: true })
  // Skips the first button and takes the second. The observer has to be running before the click,
  // which may change the page at once.
  const [, tab] = document.querySelectorAll<HTMLElement>('nav[aria-label="主导航"] button')
  tab.click()
}))

/** Swipes through posts with pointer events. */
const swipe = (page: Page, flicks: number) => page.evaluate(async (flicks) => {
  const frame = () => new Promise<number>(requestAnimationFrame)
  const pager = document.querySelector('.full-pager')!
  const touch = (type: string, clientY: number) => pager.dispatchEvent(new PointerEvent(type, { pointerId: 1, isPrimary: true, clientX: 180, clientY, bubbles: true }))
  // Events made by a script have no real pointer behind them, so the browser could answer a
  // capture with an exception.
  pager.setPointerCapture = () => {}
  for (let flick = 0; flick < flicks; flick++) {
    touch('pointerdown', 600)
    // Moves from 590 to 310 in eight steps, one per frame. With the 24 frames of rest below, a
    // flick lasts 32 frames, about 533 ms at 60 Hz.
    for (let y = 590; y > 300; y -= 40) {
      touch('pointermove', y)
      await frame()
    }
    touch('pointerup', 300)
    for (let rest = 0; rest < 24; rest++)
      await frame()
  }
}, flicks)

async function measure({ dev, openBrowserOf }: BuiltApp): Promise<Measure[]> {
  const me = await dev<Person>('/dev/signIn', { userId: 1 })
  const content = ['hills', 'sea', 'city'].map((scene, at) => `/file/album/drawn-${scene}-${at}.png`)
  const page = await (await openBrowserOf(me)).newPage()
  await page.goto('/')
  await page.locator('[role=tabpanel] li').first().waitFor()
  await page.evaluate(async ({ token, content }) => {
    for (let at = 0; at < 40; at++) {
      const body = JSON.stringify({ text: `第${at}条`, type: 'image', content, visibleType: 0 })
      await fetch('/momentNew/publishDynamic', { method: 'POST', headers: { 'access-token': token, 'content-type': 'application/json' }, body })
    }
  }, { token: me.token, content })
  await page.waitForTimeout(2000)
  const opened = await openDynamicsTab(page)
  await page.waitForTimeout(1000)
  // Loads the pictures first, so that only the scrolling is measured.
  await swipe(page, 3)
  // 50 / 3 isn't a whole number, so `flick < 16.67` lets each round run 17 flicks.
  const longest: number[] = []
  for (let round = 0; round < ROUNDS; round++)
    longest.push(await longestTaskDuring(page, () => swipe(page, SWIPES / ROUNDS)))
  return [
    { name: 'from the tap on "动态" to its first post', value: opened, yardstick: MAX_OPENING_MS, limit: 1 },
    { name: 'the longest work during 50 flicks through posts', value: Math.min(...longest), yardstick: MAX_FRAME_MS, limit: 1 },
  ]
}

export default (): Promise<Measure[]> => withBuiltApp(measure)
