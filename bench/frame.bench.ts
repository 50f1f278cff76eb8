/*
 * Measures what the app loads before its first page and how it copes with many pages stacked above
 * each other. The load is measured first, then one page is opened and scrolled as the yardstick,
 * then 29 more are opened and the top one is scrolled again. Pages are opened by messages to the
 * window and found through their `data-page` attributes.
 */
import type { Page } from '@playwright/test'
import type { Measure } from './run'
import { gzipSync } from 'node:zlib'
import { withBuiltApp } from './builtApp'

const MAX_KB = 120
const MAX_PUSH_MS = 100
const OPEN_PAGES = 30
const SCROLL_MS = 1500
const PAGE = '/pages/member/agreement?type=privacy'

/**
 * Returns the compressed size in kB of the scripts and styles needed for the first page. The database engine isn't
 * counted, because it loads in parallel.
 */
async function measureFirstLoad(page: Page): Promise<number> {
  const loaded: Promise<Uint8Array>[] = []
  // Has to listen before the navigation, or the first responses would be missed.
  page.on('response', (response) => {
    const kind = response.request().resourceType()
    if ((kind === 'script' || kind === 'stylesheet') && !/sqlite|worker/i.test(response.url()))
      loaded.push(response.body())
  })
  await page.goto('/')
  await page.locator('[data-page] .scroller > *').first().waitFor()
  // Takes the responses seen so far. Later ones land in the emptied array and aren't counted.
  const files = await Promise.all(loaded.splice(0))
  return files.reduce((sum, file) => sum + gzipSync(file).length, 0) / 1000
}

const timeToOpenPage = (page: Page, url: string) => page.evaluate(url => new Promise<number>((resolve) => {
  const count = document.querySelectorAll('[data-page]').length
  const start = performance.now()
  const drawn = () => {
    const pages = document.querySelectorAll('[data-page]')
    // The new page counts once there are more pages than before and the last one has content. Then
    // one more frame passes before the time is taken.
    const stands = pages.length > count && pages[pages.length - 1].querySelector('.scroller > *')
    requestAnimationFrame(stands ? () => resolve(performance.now() - start) : drawn)
  }
  window.postMessage({ source: 'mivora-panel', type: 'open', url }, location.origin)
  drawn()
}), url)

/** Returns the mean frame time while the top page scrolls. */
const measureFrameTime = (page: Page) => page.evaluate(duration => new Promise<number>((resolve) => {
  const scroller = [...document.querySelectorAll('[data-page] .scroller')].at(-1)!
  const start = performance.now()
  let frames = 0
  const next = (now: number) => {
    // 90 frames in 1,500 ms give a mean of 16.7 ms.
    if (now - start > duration)
      return resolve((now - start) / frames)
    frames++
    scroller.scrollTop += 20
    requestAnimationFrame(next)
  }
  requestAnimationFrame(next)
}), SCROLL_MS)

export default function (): Promise<Measure[]> {
  return withBuiltApp(async ({ openBrowserWithBacklog }) => {
    const { context } = await openBrowserWithBacklog(1)
    const page = await context.newPage()
    const bytes = await measureFirstLoad(page)
    await page.locator('[role=tabpanel] li').first().waitFor()

    // Left out of the results, as the first opening may load what later ones reuse. It also leaves
    // one page open to measure `alone`.
    await timeToOpenPage(page, PAGE)
    const alone = await measureFrameTime(page)
    const pushes: number[] = []
    for (let count = 2; count <= OPEN_PAGES; count++)
      pushes.push(await timeToOpenPage(page, PAGE))
    const aboveOthers = await measureFrameTime(page)
    return [
      { name: 'script and style before the first tab stands', value: bytes, yardstick: MAX_KB, limit: 1, unit: 'kB' },
      { name: 'the slowest of 29 pages to open, beside what feels at once', value: Math.max(...pushes), yardstick: MAX_PUSH_MS, limit: 1 },
      { name: 'a frame of a page above 29 others, beside one above none', value: aboveOthers, yardstick: alone, limit: 1.2 },
    ]
  })
}
