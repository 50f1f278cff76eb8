import type { APIRequestContext, Locator, Page } from '@playwright/test'
import type { Buffer } from 'node:buffer'
import type { Person } from './people'
import { expect } from '@playwright/test'
import { requestAs } from './people'

/** Addresses of chats, for `openApp`. `openPage` needs them without the leading `/#`. */
export const chatAddress = ({ user }: Person) => `/#/pages/dialog/index?id=${user.id}&action=0`
export const groupChatAddress = (id: number) => `/#/pages/dialog/index?id=${id}&action=3`

/** The latest chat window, even if another page covers it */
export const chatWindow = (page: Page) => page.locator('[data-page="pages/dialog/index"]').last()
export const message = (page: Page, text: string | RegExp) => chatWindow(page).getByRole('article').filter({ hasText: text })
export const messageField = (page: Page) => page.getByRole('textbox', { name: '消息' })
export const sendButton = (page: Page) => page.getByRole('button', { name: '发送', exact: true })

export async function typeMessage(page: Page, text: string) {
  await messageField(page).click()
  await page.keyboard.insertText(text)
}

export async function sendMessage(page: Page, text: string) {
  await typeMessage(page, text)
  await sendButton(page).click()
}

/** Opens the menu of a message with a long press. */
export async function longPress(place: Locator) {
  const page = place.page()
  // The previous menu may still be fading out.
  await expect(page.getByRole('menu')).toHaveCount(0)
  await place.scrollIntoViewIfNeeded()
  const { x, y, width, height } = (await place.boundingBox())!
  const finger = await page.context().newCDPSession(page)
  await finger.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x: x + width / 2, y: y + height / 2 }] })
  await expect(page.getByRole('menu')).toBeVisible()
  await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
}

/** Opens the menu of the full-screen picture with a long press. */
export async function openPictureViewerMenu(page: Page) {
  const finger = await page.context().newCDPSession(page)
  // The picture viewer ignores presses while it opens.
  await expect(async () => {
    await finger.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x: 195, y: 420 }] })
    await page.waitForTimeout(1000)
    await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
    await expect(page.getByRole('button', { name: '识别二维码' })).toBeVisible({ timeout: 500 })
  }).toPass()
}

/** Sends a picture to a friend directly through the server. */
export async function sendPictureThroughServer(request: APIRequestContext, from: Person, to: Person, name: string, buffer: Buffer) {
  const reply = await request.post(`/file/chat-space/${name}`, { headers: { 'access-token': from.token }, multipart: { file: { name, mimeType: 'image/png', buffer } } })
  expect(await reply.json()).toMatchObject({ code: 200 })
  await requestAs(request, from, 'POST', '/message', { uid: to.user.id, content: JSON.stringify({ bucket: 'chat-space', image: name, thumb: name, ow: 300, oh: 300, tw: 300, th: 300 }), format: 1 })
}
