import type { Locator, Page } from '@playwright/test'
import jsQR from 'jsqr'
import { appOf, atRest, button, newPerson, onPage, onTop, panel } from './people'
import { expect, test } from './test'

async function samples({ browser, request }: { browser: Parameters<typeof appOf>[0], request: Parameters<typeof newPerson>[0] }): Promise<Page> {
  const page = await appOf(browser, await newPerson(request, '林夏'), '/#/pages/samples')
  await onPage(page, 'pages/samples')
  await expect(button(page, '底部弹层')).toBeVisible()
  return page
}

/** A finger drawn down over the middle of the element */
async function pull(page: Page, element: Locator, by: number) {
  const { x, y, width } = (await element.boundingBox())!
  const finger = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', down = 0) =>
    finger.send('Input.dispatchTouchEvent', { type, touchPoints: type === 'touchEnd' ? [] : [{ x: x + width / 2, y: y + 40 + down }] })
  await touch('touchStart')
  for (let step = 1; step <= 8; step++) {
    await touch('touchMove', by * step / 8)
    await page.waitForTimeout(60)
  }
  await touch('touchEnd')
}

/** A tap that can't be the second half of the one before */
const laterClick = (page: Page) => async (x: number, y: number) => {
  await page.waitForTimeout(300)
  await page.mouse.click(x, y)
}

test('a sheet closes by the back key, beside it and by a pull; one with choices waits for a choice', async ({ browser, request }) => {
  const page = await samples({ browser, request })
  const sheet = onTop(page).getByRole('dialog')
  // The second half of a double tap closes nothing that the first half has opened.
  await button(page, '底部弹层').dblclick({ delay: 20, position: { x: 5, y: 5 } })
  await atRest(page)
  await expect(sheet).toBeVisible()
  await panel(page, 'back')
  const beside = laterClick(page)
  const ways: [string, () => Promise<unknown>][] = [
    ['back key', () => panel(page, 'back')],
    ['beside', () => beside(200, 60)],
    ['pull', () => pull(page, sheet, 140)],
  ]
  for (const [way, close] of ways) {
    await button(page, '底部弹层').click()
    await expect(sheet).toBeFocused()
    await atRest(page)
    await close()
    await expect(sheet, way).toBeHidden()
    await onPage(page, 'pages/samples')
  }

  await button(page, '选项').click()
  await atRest(page)
  await page.mouse.click(200, 60)
  await pull(page, sheet, 140)
  await atRest(page)
  await expect(sheet).toBeVisible()
  await panel(page, 'back')
  await expect(sheet).toBeHidden()
})

test('a see-through page closes by the back key, Escape, beside it and by a pull, and the page below goes on', async ({ browser, request }) => {
  const page = await samples({ browser, request })
  const beside = laterClick(page)
  const ways: [string, () => Promise<unknown>][] = [
    ['back key', () => panel(page, 'back')],
    ['Escape', () => page.keyboard.press('Escape')],
    ['beside', () => beside(200, 180)],
    ['pull', () => pull(page, onTop(page).getByRole('dialog'), 140)],
  ]
  for (const [way, close] of ways) {
    await panel(page, 'open', { url: '/pages/dialog/atUser?id=1' })
    await expect(onTop(page).getByRole('dialog', { name: '选择提醒的人' })).toBeFocused()
    await atRest(page)
    await close()
    await onPage(page, 'pages/samples')
    await expect(page.getByRole('dialog'), way).toHaveCount(0)
  }
  await button(page, '底部弹层').click()
  await expect(onTop(page).getByRole('dialog', { name: '底部弹层' })).toBeVisible()
})

test('a dialog takes the keys, and gives the focus back with them', async ({ browser, request }) => {
  const page = await samples({ browser, request })
  const opener = button(page, '对话框')
  await opener.focus()
  await page.keyboard.press('Enter')
  const dialog = page.getByRole('alertdialog')
  await expect(dialog).toBeFocused()
  await page.keyboard.press('Enter')
  await page.keyboard.press('Tab')
  await expect(dialog.getByRole('button', { name: '取消' })).toBeFocused()
  await page.keyboard.press('Escape')
  await expect(dialog).toBeHidden()
  await expect(opener).toBeFocused()
})

test('the keypad takes six digits, by finger or by key', async ({ browser, request }) => {
  const page = await samples({ browser, request })
  await button(page, '打开').click()
  const keypad = onTop(page).getByRole('group', { name: '数字键盘' })
  const shown = (digits: string) => expect(onTop(page).getByText(digits, { exact: true })).toBeVisible()
  for (const digit of '3141592')
    await keypad.getByRole('button', { name: digit, exact: true }).click()
  await shown('314159')
  await keypad.getByRole('button', { name: '删除' }).click()
  await page.keyboard.press('Backspace')
  await page.keyboard.press('8')
  await shown('31418')
})

test('a field waits for the character that pinyin becomes, and keeps the keyboard when it is emptied', async ({ browser, request }) => {
  const page = await samples({ browser, request })
  const words = onTop(page).getByPlaceholder('说点什么')
  const left = onTop(page).getByLabel('还可输入')
  await words.fill('')
  await expect(left).toHaveText('50')
  const keyboard = await page.context().newCDPSession(page)
  await keyboard.send('Input.imeSetComposition', { text: 'hao', selectionStart: 3, selectionEnd: 3 })
  await expect(words).toHaveValue('hao')
  await expect(left).toHaveText('50')
  await keyboard.send('Input.insertText', { text: '好' })
  await expect(left).toHaveText('49')

  const name = onTop(page).getByLabel('昵称')
  await name.fill('小满')
  await button(page, '清空').click()
  await expect(name).toHaveValue('')
  await expect(name).toBeFocused()
})

test('a code with a logo in its middle can still be read, and follows its text', async ({ browser, request }) => {
  const page = await samples({ browser, request })
  const code = onTop(page).getByAltText('二维码')
  const read = async () => {
    const pixels = await code.evaluate(async (image: HTMLImageElement) => {
      await image.decode()
      const canvas = new OffscreenCanvas(image.naturalWidth, image.naturalHeight)
      const context = canvas.getContext('2d')!
      context.drawImage(image, 0, 0)
      return [...context.getImageData(0, 0, canvas.width, canvas.height).data]
    })
    return jsQR(new Uint8ClampedArray(pixels), 200, 200)?.data
  }
  expect(await read()).toBe('https://example.com/a')
  await button(page, '换一个').click()
  await expect.poll(read).toBe('https://example.com/b')
})

test('the compact bar hands on what was written, and offers no calls to the customer service', async ({ browser, request }) => {
  const page = await samples({ browser, request })
  const bar = onTop(page).getByRole('region', { name: '输入栏 EditorPage' })
  const tap = (name: string) => bar.getByRole('button', { name, exact: true }).click()
  await bar.getByRole('textbox', { name: '消息' }).fill('在吗')
  await tap('发送')
  await expect(bar).toContainText('"content":"在吗"')
  await expect(bar.getByRole('textbox', { name: '消息' })).toBeEmpty()
  await page.waitForTimeout(500)
  await tap('更多')
  await expect(bar.getByRole('button', { name: '语音通话' })).toBeVisible()
  await tap('客服')
  await tap('更多')
  await expect(bar.getByRole('button', { name: '名片' })).toBeVisible()
  await expect(bar.getByRole('button', { name: '语音通话' })).toBeHidden()
})
