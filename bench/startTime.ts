import type { Page } from '@playwright/test'

const ROWS = '[role=tabpanel] li'

/** Pause before each start, so that remaining work of the previous page isn't measured */
const PAUSE_MS = 500

interface StartTimes {
  /** When the first chats are visible */
  drawn: number
  /** When the app has started, so that taps on chats work */
  works: number
}

/** Makes every page that is loaded record when the first chats are visible and when the app has started. */
export function addStartTimeScript(page: Page): Promise<unknown> {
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

/** Returns the start times of the app, as after a tap on its icon. Requires `addStartTimeScript`. */
export async function measureStart(page: Page, address = '/'): Promise<StartTimes> {
  await page.goto('about:blank')
  await page.waitForTimeout(PAUSE_MS)
  await page.goto(address)
  await page.waitForSelector('[data-stands][data-works]', { state: 'attached' })
  await page.waitForFunction(() => performance.getEntriesByName('first-contentful-paint').length)
  return page.evaluate(() => {
    const { stands, works } = document.documentElement.dataset
    const [{ startTime: painted }] = performance.getEntriesByName('first-contentful-paint')
    return { drawn: Math.max(painted, Number(stands)), works: Math.max(painted, Number(works)) }
  })
}

/** Waits until all chats of the backlog are listed, and until the list is saved for the next start. */
export async function waitUntilChatListSaved(page: Page, count: number): Promise<void> {
  await page.waitForFunction(
    ([rows, count]) => document.querySelector(rows)?.parentElement?.clientHeight === Number(count) * (document.querySelector(rows)?.clientHeight ?? 0),
    [ROWS, String(count)],
    { timeout: 120_000 },
  )
  await page.waitForTimeout(2000)
}
