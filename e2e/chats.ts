import type { Page } from '@playwright/test'
import type { Person } from './people'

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
