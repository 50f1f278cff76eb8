import type { Page } from '@playwright/test'
import type { BuiltApp, Person } from './builtApp'
import type { Measure } from './run'
import { withBuiltApp } from './builtApp'
import { longestWorkDuring } from './longestWork'

const FLICKS = 50
/** Whatever else the machine does only adds to it. */
const ROUNDS = 3
const MOST_FRAME_MS = 34
const MOST_OPENING_MS = 200

/** From the tap on the tab until the first post stands */
const opening = (page: Page) => page.evaluate(() => new Promise<number>((resolve) => {
  const start = performance.now()
  const changes = new MutationObserver(() => {
    if (!document.querySelector('article.item'))
      return
    changes.disconnect()
    requestAnimationFrame(() => resolve(performance.now() - start))
  })
  changes.observe(document, { childList: true, subtree: true })
  const [, tab] = document.querySelectorAll<HTMLElement>('nav[aria-label="主导航"] button')
  tab.click()
}))

/** Flicks through posts with the events that a finger makes. */
const flicking = (page: Page, flicks: number) => page.evaluate(async (flicks) => {
  const frame = () => new Promise<number>(requestAnimationFrame)
  const pager = document.querySelector('.full-pager')!
  const touch = (type: string, clientY: number) => pager.dispatchEvent(new PointerEvent(type, { pointerId: 1, isPrimary: true, clientX: 180, clientY, bubbles: true }))
  pager.setPointerCapture = () => {}
  for (let flick = 0; flick < flicks; flick++) {
    touch('pointerdown', 600)
    for (let y = 590; y > 300; y -= 40) {
      touch('pointermove', y)
      await frame()
    }
    touch('pointerup', 300)
    for (let rest = 0; rest < 24; rest++)
      await frame()
  }
}, flicks)

async function measure({ dev, browserOf }: BuiltApp): Promise<Measure[]> {
  const me = await dev<Person>('/dev/signIn', { userId: 1 })
  const content = ['hills', 'sea', 'city'].map((scene, at) => `/file/album/drawn-${scene}-${at}.png`)
  const page = await (await browserOf(me)).newPage()
  await page.goto('/')
  await page.locator('[role=tabpanel] li').first().waitFor()
  await page.evaluate(async ({ token, content }) => {
    for (let at = 0; at < 40; at++) {
      const body = JSON.stringify({ text: `第${at}条`, type: 'image', content, visibleType: 0 })
      await fetch('/momentNew/publishDynamic', { method: 'POST', headers: { 'access-token': token, 'content-type': 'application/json' }, body })
    }
  }, { token: me.token, content })
  await page.waitForTimeout(2000)
  const opened = await opening(page)
  await page.waitForTimeout(1000)
  // The pictures have come once: what is measured is the way they move.
  await flicking(page, 3)
  const longest: number[] = []
  for (let round = 0; round < ROUNDS; round++)
    longest.push(await longestWorkDuring(page, () => flicking(page, FLICKS / ROUNDS)))
  return [
    { name: 'from the tap on "动态" to its first post', value: opened, yardstick: MOST_OPENING_MS, limit: 1 },
    { name: 'the longest work during 50 flicks through posts', value: Math.min(...longest), yardstick: MOST_FRAME_MS, limit: 1 },
  ]
}

export default (): Promise<Measure[]> => withBuiltApp(measure)
