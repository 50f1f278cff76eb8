import type { Page } from '@playwright/test'

const ROWS = '[role=tabpanel] li'

/** The work that a page leaves behind would count as the next one's. */
const REST_MS = 500

interface Start {
  /** The first chats are on the screen. */
  drawn: number
  /** They are the app's own: what is tapped opens at once. */
  works: number
}

/** Notes both, in whatever page it runs. */
export function noteFirstRows(page: Page): Promise<unknown> {
  return page.addInitScript((rows) => {
    const note = (name: string, isSo: () => unknown) => {
      const look = () => {
        if (isSo())
          document.documentElement.dataset[name] = String(performance.now())
        else
          requestAnimationFrame(look)
      }
      look()
    }
    const app = () => document.querySelector('#app')
    note('stands', () => document.querySelector(rows))
    note('works', () => document.querySelector(rows) && (!app() || '__vue_app__' in app()!))
  }, ROWS)
}

/** How long a start takes from the tap on the app's icon; the page has `noteFirstRows`. */
export async function standing(page: Page, address = '/'): Promise<Start> {
  await page.goto('about:blank')
  await page.waitForTimeout(REST_MS)
  await page.goto(address)
  await page.waitForSelector('[data-stands][data-works]', { state: 'attached' })
  await page.waitForFunction(() => performance.getEntriesByName('first-contentful-paint').length)
  return page.evaluate(() => {
    const { stands, works } = document.documentElement.dataset
    const [{ startTime: painted }] = performance.getEntriesByName('first-contentful-paint')
    return { drawn: Math.max(painted, Number(stands)), works: Math.max(painted, Number(works)) }
  })
}

/** Waits until the whole backlog is listed, and what was shown last is kept. */
export async function allListed(page: Page, count: number): Promise<void> {
  await page.waitForFunction(
    ([rows, count]) => document.querySelector(rows)?.parentElement?.clientHeight === Number(count) * (document.querySelector(rows)?.clientHeight ?? 0),
    [ROWS, String(count)],
    { timeout: 120_000 },
  )
  await page.waitForTimeout(2000)
}
