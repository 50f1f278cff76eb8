import type { APIRequestContext, Browser, Locator, Page } from '@playwright/test'

export interface Person {
  user: { id: number, name: string, telephone: string, userKey: string }
  token: string
}

let lastNumber = 13700000000

/** A user of the local server whom nobody else knows yet. */
export async function newPerson(request: APIRequestContext, name: string, friends: number[] = []): Promise<Person> {
  const reply = await request.post('/dev/user', { data: { telephone: String(++lastNumber), password: 'abcd1234', name, friends } })
  return (await reply.json()).data
}

/** The app of that person, in a browser of its own. */
export async function appOf(browser: Browser, person: Person, address = '/'): Promise<Page> {
  const context = await browser.newContext()
  await context.addInitScript(({ user, token }) => {
    if (localStorage.getItem('placed'))
      return
    localStorage.setItem('placed', 'true')
    localStorage.setItem('accessToken', JSON.stringify(token))
    localStorage.setItem('user', JSON.stringify(user))
  }, person)
  const page = await context.newPage()
  await page.goto(address)
  // The first start on a device brings the account's contacts behind a mask.
  await page.waitForFunction(id => localStorage.getItem(`${id}_FILLED`), person.user.id, { timeout: 30_000 })
  await page.locator('.mask[aria-busy]').waitFor({ state: 'hidden' })
  return page
}

/** What the panel around the app does: the back key, a refused permission, the app sent to the back. */
export function panel(page: Page, type: string, message: object = {}): Promise<void> {
  return page.evaluate(data => window.postMessage(data, location.origin), { source: 'mivora-panel', type, ...message })
}

/** Taps what leads to another page. A second tap within 100 ms would count as the same one. */
export async function follow(link: Locator): Promise<void> {
  await link.click()
  await link.page().waitForTimeout(100)
}
