import type { Page } from '@playwright/test'
import { button, onTop } from './people'

export const PAY_PASSWORD = '123456'

/** A button of the cashier that the browser plays */
export const cashier = (page: Page, name: string) => page.frameLocator('iframe[title="收银台"]').getByRole('button', { name, exact: true })
export const channel = (page: Page, name: string) => onTop(page).getByRole('radio', { name })

export async function payMoney(page: Page) {
  await channel(page, '支付宝支付').click()
  await button(page, '立即支付').click()
  await cashier(page, '确认付款').click()
}

/** Types a code, or the password under which points are spent. */
export async function type(page: Page, digits: string) {
  const keypad = onTop(page).getByRole('group', { name: '数字键盘' })
  for (const digit of digits)
    await keypad.getByRole('button', { name: digit, exact: true }).click()
}
