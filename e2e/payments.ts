import type { Page } from '@playwright/test'
import { button, topPage } from './people'

export const PAY_PASSWORD = '123456'

/** A button on the simulated payment page */
export const cashierButton = (page: Page, name: string) => page.frameLocator('iframe[title="收银台"]').getByRole('button', { name, exact: true })
export const paymentMethod = (page: Page, name: string) => topPage(page).getByRole('radio', { name })

export async function payWithMoney(page: Page) {
  await paymentMethod(page, '支付宝支付').click()
  await button(page, '立即支付').click()
  await cashierButton(page, '确认付款').click()
}

/** Types a verification code or the payment password for points. */
export async function typeDigits(page: Page, digits: string) {
  const keypad = topPage(page).getByRole('group', { name: '数字键盘' })
  for (const digit of digits)
    await keypad.getByRole('button', { name: digit, exact: true }).click()
}
