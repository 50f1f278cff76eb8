import type { APIRequestContext, Locator, Page } from '@playwright/test'
import type { Buffer } from 'node:buffer'
import type { Person } from './people'
import { expect } from '@playwright/test'
import { ask } from './people'

/** Addresses for `appOf` and `open` */
export const chatWith = ({ user }: Person) => `/#/pages/dialog/index?id=${user.id}&action=0`
export const chatOfGroup = (id: number) => `/#/pages/dialog/index?id=${id}&action=3`

/** The newest chat window, also while another page covers it */
export const chat = (page: Page) => page.locator('[data-page="pages/dialog/index"]').last()
export const message = (page: Page, text: string | RegExp) => chat(page).getByRole('article').filter({ hasText: text })
export const sentence = (page: Page) => page.getByRole('textbox', { name: '消息' })
export const sendButton = (page: Page) => page.getByRole('button', { name: '发送', exact: true })

export async function write(page: Page, text: string) {
  await sentence(page).click()
  await page.keyboard.insertText(text)
}

export async function say(page: Page, text: string) {
  await write(page, text)
  await sendButton(page).click()
}

/** A finger that rests until the menu stands */
export async function hold(place: Locator) {
  const page = place.page()
  // The last one may still be fading.
  await expect(page.getByRole('menu')).toHaveCount(0)
  await place.scrollIntoViewIfNeeded()
  const { x, y, width, height } = (await place.boundingBox())!
  const finger = await page.context().newCDPSession(page)
  await finger.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x: x + width / 2, y: y + height / 2 }] })
  await expect(page.getByRole('menu')).toBeVisible()
  await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
}

/** A finger that rests on the picture before the user */
export async function holdPicture(page: Page) {
  const finger = await page.context().newCDPSession(page)
  // While the viewer opens it doesn't listen.
  await expect(async () => {
    await finger.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x: 195, y: 420 }] })
    await page.waitForTimeout(1000)
    await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
    await expect(page.getByRole('button', { name: '识别二维码' })).toBeVisible({ timeout: 500 })
  }).toPass()
}

/** A picture that a friend sends, as their phone would */
export async function sendPicture(request: APIRequestContext, from: Person, to: Person, name: string, buffer: Buffer) {
  const reply = await request.post(`/file/chat-space/${name}`, { headers: { 'access-token': from.token }, multipart: { file: { name, mimeType: 'image/png', buffer } } })
  expect(await reply.json()).toMatchObject({ code: 200 })
  await ask(request, from, 'POST', '/message', { uid: to.user.id, content: JSON.stringify({ bucket: 'chat-space', image: name, thumb: name, ow: 300, oh: 300, tw: 300, th: 300 }), format: 1 })
}
