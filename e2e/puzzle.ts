import type { APIRequestContext, Page } from '@playwright/test'
import { expect } from '@playwright/test'
import { devRequest, expectHint, waitForAnimations } from './people'

/** Solves the sliding puzzle by dragging its piece into the gap. */
export async function solvePuzzle(page: Page, request: APIRequestContext, open: () => Promise<unknown>, wrongBy = 0) {
  const reply = page.waitForResponse('**/captcha')
  await open()
  const { id, width } = (await (await reply).json()).data
  const { left } = await devRequest<{ left: number }>(request, `captcha?id=${id}`)
  const handle = page.getByRole('slider')
  await expect(handle).toBeVisible()
  await waitForAnimations(page)
  const picture = (await page.getByRole('dialog', { name: '安全验证' }).locator('img').first().boundingBox())!
  const from = (await handle.boundingBox())!
  const [x, y] = [from.x + from.width / 2, from.y + from.height / 2]
  await page.mouse.move(x, y)
  await page.mouse.down()
  await page.mouse.move(x + (left + wrongBy) * picture.width / width, y, { steps: 12 })
  await page.mouse.up()
}

/** Solves the puzzle that appears after `open`, and returns the verification code that is then sent. */
export async function solvePuzzleAndGetCode(page: Page, request: APIRequestContext, open: () => Promise<unknown>): Promise<string> {
  await solvePuzzle(page, request, open)
  await expectHint(page, '验证码已发送')
  return (await devRequest<{ code: string }[]>(request, 'codes')).at(-1)!.code
}
