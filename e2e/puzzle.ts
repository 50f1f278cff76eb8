import type { APIRequestContext, Page } from '@playwright/test'
import { expect } from '@playwright/test'
import { atRest, dev, hint } from './people'

/** Pushes the piece of the puzzle into its gap, as a finger does. */
export async function solvePuzzle(page: Page, request: APIRequestContext, open: () => Promise<unknown>, wrongBy = 0) {
  const reply = page.waitForResponse('**/captcha')
  await open()
  const { id, width } = (await (await reply).json()).data
  const { left } = await dev<{ left: number }>(request, `captcha?id=${id}`)
  const handle = page.getByRole('slider')
  await expect(handle).toBeVisible()
  await atRest(page)
  const picture = (await page.getByRole('dialog', { name: '安全验证' }).locator('img').first().boundingBox())!
  const from = (await handle.boundingBox())!
  const [x, y] = [from.x + from.width / 2, from.y + from.height / 2]
  await page.mouse.move(x, y)
  await page.mouse.down()
  await page.mouse.move(x + (left + wrongBy) * picture.width / width, y, { steps: 12 })
  await page.mouse.up()
}

/** Opens what sends a code, and reads the code that the telephone got. */
export async function codeFor(page: Page, request: APIRequestContext, open: () => Promise<unknown>): Promise<string> {
  await solvePuzzle(page, request, open)
  await hint(page, '验证码已发送')
  return (await dev<{ code: string }[]>(request, 'codes')).at(-1)!.code
}
