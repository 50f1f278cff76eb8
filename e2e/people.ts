import type { APIRequestContext, Browser, BrowserContext, Locator, Page } from '@playwright/test'
import { expect } from '@playwright/test'

export interface Person {
  user: { id: number, name: string, telephone: string, userKey: string }
  token: string
}

let lastNumber = 13700000000

/** A user of the local server whom nobody else knows yet. `{ points: 100 }` gives an account with so many of them. */
export async function newPerson(request: APIRequestContext, name: string, friends: number[] = [], more: object = {}): Promise<Person> {
  return dev(request, 'user', { telephone: String(++lastNumber), password: 'abcd1234', name, friends, ...more })
}

/** New users who are all friends of each other: `const [me, anna] = await newFriends(request, '林夏', '安娜')` */
export async function newFriends(request: APIRequestContext, ...names: string[]): Promise<Person[]> {
  const people: Person[] = []
  for (const name of names)
    people.push(await newPerson(request, name, people.map(({ user }) => user.id)))
  return people
}

/** The app of that person, in a browser of its own, which `prepare` may change before the first start. */
export async function appOf(browser: Browser, person: Person, address = '/', prepare: (context: BrowserContext) => unknown = () => {}): Promise<Page> {
  const context = await browser.newContext()
  await prepare(context)
  await context.addInitScript(({ user, token }) => {
    // Who saves data gets each part of the app with its page: a thousand files less for every browser of a flow.
    Object.defineProperty((navigator as any).connection ?? {}, 'saveData', { value: true })
    // Not in the storage, which signing out empties
    if (document.cookie.includes('placed'))
      return
    document.cookie = 'placed=true'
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
  return page.evaluate(data => new Promise((resolve) => {
    // The app listens since before, and has obeyed by then.
    window.addEventListener('message', () => resolve(), { once: true })
    window.postMessage(data, location.origin)
  }), { source: 'mivora-panel', type, ...message })
}

/** Opens a page above the others, as a link would. */
export const open = (page: Page, url: string) => panel(page, 'open', { url })

/** What the local server's panel asks, such as `codes` or, with a body, `fault` */
export async function dev<Answer = any>(request: APIRequestContext, path: string, body?: object): Promise<Answer> {
  const reply = body ? await request.post(`/dev/${path}`, { data: body }) : await request.get(`/dev/${path}`)
  return (await reply.json()).data
}

/** The requests that the server has received, newest last */
export const requestsTo = (request: APIRequestContext, path: string) =>
  dev<{ method: string, path: string, body?: any, answered?: boolean }[]>(request, `requests?path=${path}`)

/** A request that another phone of that person could send, and that is granted */
export async function ask(request: APIRequestContext, { token }: Pick<Person, 'token'>, method: string, url: string, data: object = {}) {
  const reply = await request.fetch(url, { method, data, headers: { 'access-token': token } })
  const body = await reply.json()
  expect(body, url).toMatchObject({ code: 200 })
  return body.data
}

/** The page that the user has before them; those below it are still there. */
export const onTop = (page: Page) => page.locator('[data-page]:not([inert])')
export const button = (page: Page, name: string) => onTop(page).getByRole('button', { name, exact: true })
export const field = (page: Page, placeholder: string) => onTop(page).getByPlaceholder(placeholder)
export const tab = (page: Page, name: string) => page.getByRole('navigation', { name: '主导航' }).getByRole('button', { name })

/** Waits for a page by its route. */
export const onPage = (page: Page, path: string) => expect(onTop(page)).toHaveAttribute('data-page', path)
/** Waits for a text in the hint strip, which keeps it after it has gone: a slow machine may look too late. */
export const hint = (page: Page, text: string) => expect(page.locator('.strip').getByText(text, { exact: true })).toBeAttached()

/** Waits until nothing moves any more on the page. What turns for ever, as a busy mark does, doesn't count. */
export const atRest = (page: Page) => page.evaluate(async () => {
  const isMoving = () => document.getAnimations().some(({ effect, playState }) =>
    playState === 'running' && Number.isFinite(Number(effect?.getComputedTiming().endTime)))
  // What begins to move does so with the next frame.
  for (let still = 0; still < 3; still = isMoving() ? 0 : still + 1)
    await new Promise(requestAnimationFrame)
})

/** Taps what leads to another page. A second tap within 100 ms would count as the same one. */
export async function follow(link: Locator): Promise<void> {
  await link.click()
  await link.page().waitForTimeout(100)
}
