import type { Page } from '@playwright/test'
import type { Measure } from './run'
import { gzipSync } from 'node:zlib'
import { withBuiltApp } from './builtApp'

const MOST_KB = 120
const MOST_PUSH_MS = 100
const OPEN_PAGES = 30
const SCROLLED_MS = 1500
const PAGE = '/pages/member/agreement?type=privacy'

/** Script and style that a first visitor waits for, packed; the database engine loads beside them. */
async function firstBytes(page: Page): Promise<number> {
  const loaded: Promise<Uint8Array>[] = []
  page.on('response', (response) => {
    const kind = response.request().resourceType()
    if ((kind === 'script' || kind === 'stylesheet') && !/sqlite|worker/i.test(response.url()))
      loaded.push(response.body())
  })
  await page.goto('/')
  await page.locator('[data-page] .scroller > *').first().waitFor()
  const files = await Promise.all(loaded.splice(0))
  return files.reduce((sum, file) => sum + gzipSync(file).length, 0) / 1000
}

const open = (page: Page, url: string) => page.evaluate(url => new Promise<number>((resolve) => {
  const count = document.querySelectorAll('[data-page]').length
  const start = performance.now()
  const drawn = () => {
    const pages = document.querySelectorAll('[data-page]')
    const stands = pages.length > count && pages[pages.length - 1].querySelector('.scroller > *')
    requestAnimationFrame(stands ? () => resolve(performance.now() - start) : drawn)
  }
  window.postMessage({ source: 'mivora-panel', type: 'open', url }, location.origin)
  drawn()
}), url)

/** The mean time of a frame while the top page scrolls */
const frameTime = (page: Page) => page.evaluate(duration => new Promise<number>((resolve) => {
  const scroller = [...document.querySelectorAll('[data-page] .scroller')].at(-1)!
  const start = performance.now()
  let frames = 0
  const next = (now: number) => {
    if (now - start > duration)
      return resolve((now - start) / frames)
    frames++
    scroller.scrollTop += 20
    requestAnimationFrame(next)
  }
  requestAnimationFrame(next)
}), SCROLLED_MS)

export default function (): Promise<Measure[]> {
  return withBuiltApp(async ({ browserWith }) => {
    const { context } = await browserWith(1)
    const page = await context.newPage()
    const bytes = await firstBytes(page)
    await page.locator('[role=tabpanel] li').first().waitFor()

    await open(page, PAGE)
    const alone = await frameTime(page)
    const pushes: number[] = []
    for (let count = 2; count <= OPEN_PAGES; count++)
      pushes.push(await open(page, PAGE))
    const among = await frameTime(page)
    return [
      { name: 'script and style before the first tab stands', value: bytes, yardstick: MOST_KB, limit: 1, unit: 'kB' },
      { name: 'the slowest of 29 pages to open, beside what feels at once', value: Math.max(...pushes), yardstick: MOST_PUSH_MS, limit: 1 },
      { name: 'a frame of a page above 29 others, beside one above none', value: among, yardstick: alone, limit: 1.2 },
    ]
  })
}
