import type { APIRequestContext, Browser, BrowserContext, Locator, Page } from '@playwright/test'
import { expect } from '@playwright/test'

export interface Person {
  user: { id: number, name: string, telephone: string, userKey: string }
  token: string
}

let lastPhoneNumber = 13700000000

/**
 * Creates a user on the local server, by default without friends. With `{ points: 100 }` as `more`, the user also gets
 * a linked account on the sister platform, which holds the points.
 */
export async function createPerson(request: APIRequestContext, name: string, friends: number[] = [], more: object = {}): Promise<Person> {
  return devRequest(request, 'user', { telephone: String(++lastPhoneNumber), password: 'abcd1234', name, friends, ...more })
}

/** Creates users who are all friends with each other: `const [me, anna] = await createFriends(request, '林夏', '安娜')` */
export async function createFriends(request: APIRequestContext, ...names: string[]): Promise<Person[]> {
  const people: Person[] = []
  for (const name of names)
    people.push(await createPerson(request, name, people.map(({ user }) => user.id)))
  return people
}

/** Opens the app of a person in a browser of its own. `prepare` can change the browser before the app starts. */
export async function openApp(browser: Browser, person: Person, address = '/', prepare: (context: BrowserContext) => unknown = () => {}): Promise<Page> {
  const context = await browser.newContext()
  await prepare(context)
  await context.addInitScript(({ user, token }) => {
    // With "save data", the app doesn't preload all its parts, which saves a thousand requests per browser.
    Object.defineProperty((navigator as any).connection ?? {}, 'saveData', { value: true })
    // Signs in only on the first load. A cookie remembers that, because signing out clears the storage.
    if (document.cookie.includes('placed'))
      return
    document.cookie = 'placed=true'
    localStorage.setItem('accessToken', JSON.stringify(token))
    localStorage.setItem('user', JSON.stringify(user))
  }, person)
  const page = await context.newPage()
  await page.goto(address)
  // The first start on a device loads the contacts behind a loading mask.
  await page.waitForFunction(id => localStorage.getItem(`${id}_FILLED`), person.user.id, { timeout: 30_000 })
  await page.locator('.mask[aria-busy]').waitFor({ state: 'hidden' })
  return page
}

/** Simulates the phone: the back key, a denied permission, the app moving to the background */
export function simulatePhoneEvent(page: Page, type: string, message: object = {}): Promise<void> {
  return page.evaluate(data => new Promise((resolve) => {
    // The app's listener was added earlier, so it has handled the message by now.
    window.addEventListener('message', () => resolve(), { once: true })
    window.postMessage(data, location.origin)
  }), { source: 'mivora-panel', type, ...message })
}

/** Opens a page above the others, like a link. */
export async function openPage(page: Page, url: string): Promise<void> {
  await simulatePhoneEvent(page, 'open', { url })
  // The app ignores taps right after a page was opened, so that a double tap opens only one.
  await page.waitForTimeout(100)
}

/**
 * Sends a request to the local server's development endpoints, for example `codes`; with a body, for example `fault`.
 */
export async function devRequest<Answer = any>(request: APIRequestContext, path: string, body?: object): Promise<Answer> {
  const reply = body ? await request.post(`/dev/${path}`, { data: body }) : await request.get(`/dev/${path}`)
  return (await reply.json()).data
}

/** Returns the requests that the server has received, newest last. */
export const receivedRequests = (request: APIRequestContext, path: string) =>
  devRequest<{ method: string, path: string, body?: any, answered?: boolean }[]>(request, `requests?path=${path}`)

/** Sends a request with that person's token, without the app, and expects it to succeed. */
export async function requestAs(request: APIRequestContext, { token }: Pick<Person, 'token'>, method: string, url: string, data: object = {}) {
  const reply = await request.fetch(url, { method, data, headers: { 'access-token': token } })
  const body = await reply.json()
  expect(body, url).toMatchObject({ code: 200 })
  return body.data
}

/** The visible page. The pages below it are still in the document. */
export const topPage = (page: Page) => page.locator('[data-page]:not([inert])')
export const button = (page: Page, name: string) => topPage(page).getByRole('button', { name, exact: true })
export const fieldByPlaceholder = (page: Page, placeholder: string) => topPage(page).getByPlaceholder(placeholder)

/** Fills in the sign-in form, which must be open, and sends it. New people have the default password. */
export async function submitSignInForm(page: Page, account: string, password = 'abcd1234'): Promise<void> {
  await fieldByPlaceholder(page, '请输入用户名/手机号').fill(account.replace('+86', ''))
  await fieldByPlaceholder(page, '请输入登录密码').fill(password)
  await topPage(page).getByRole('checkbox').check()
  await button(page, '登录').click()
}

export const tabButton = (page: Page, name: string) => page.getByRole('navigation', { name: '主导航' }).getByRole('button', { name })

/** Waits until the page with this route is on top. */
export const expectPage = (page: Page, path: string) => expect(topPage(page)).toHaveAttribute('data-page', path)
/**
 * Waits for a text in the hint strip. The text stays in the document after the strip has closed, so slow machines don't
 * miss it.
 */
export const expectHint = (page: Page, text: string) => expect(page.locator('.strip').getByText(text, { exact: true })).toBeAttached()

/** Waits until all animations on the page have ended, except endless ones such as loading indicators. */
export const waitForAnimations = (page: Page) => page.evaluate(async () => {
  const isMoving = () => document.getAnimations().some(({ effect, playState }) =>
    playState === 'running' && Number.isFinite(Number(effect?.getComputedTiming().endTime)))
  // A new animation only starts with the next frame, so several frames in a row must be still.
  for (let still = 0; still < 3; still = isMoving() ? 0 : still + 1)
    await new Promise(requestAnimationFrame)
})

/** Taps an element that opens another page. Then waits, because the app ignores a second tap within 100 ms. */
export async function tapAndPause(link: Locator): Promise<void> {
  await link.click()
  await link.page().waitForTimeout(100)
}
