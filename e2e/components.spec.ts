/*
 * Tries out shared interface parts, mostly on the samples page, with real touch, mouse, keyboard
 * and input method events. Each test opens that page afresh for a new person through
 * `openSamples`, so no state passes between tests. Within a test, the steps build on each other:
 * sheets are opened and closed in turn, and text goes to whichever field has the focus. Results
 * are read from what the page displays or, for the remark, from the requests that the server
 * received.
 */
import type { Locator, Page } from '@playwright/test'
import jsQR from 'jsqr'
import { createInputMethod } from './inputMethod'
import { button, createPerson, expectPage, openApp, openPage, receivedRequests, simulatePhoneEvent, topPage, waitForAnimations } from './people'
import { expect, test } from './test'

/**
 * Waits for a button of the page as well as its address, so that tests can start tapping at once.
 */
async function openSamples({ browser, request }: { browser: Parameters<typeof openApp>[0], request: Parameters<typeof createPerson>[0] }): Promise<Page> {
  const page = await openApp(browser, await createPerson(request, '林夏'), '/#/pages/samples')
  await expectPage(page, 'pages/samples')
  await expect(button(page, '底部弹层')).toBeVisible()
  return page
}

/** Drags a finger downwards from the top of the element. */
async function dragDown(page: Page, element: Locator, by: number) {
  // Measured once, before the touch: the finger's path stays fixed even if the element moves along
  // with it. The element must be visible, since otherwise there is no box.
  const { x, y, width } = (await element.boundingBox())!
  const finger = await page.context().newCDPSession(page)
  // The finger starts 40 pixels below the top edge, in the middle. A `touchEnd` event must carry
  // no points.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', down = 0) =>
    finger.send('Input.dispatchTouchEvent', { type, touchPoints: type === 'touchEnd' ? [] : [{ x: x + width / 2, y: y + 40 + down }] })
  await touch('touchStart')
  // Eight small moves make a gradual drag instead of one jump. With `by` = 140, each adds 17.5
  // pixels, and the finger ends 180 pixels below the top edge.
  for (let step = 1; step <= 8; step++) {
    await touch('touchMove', by * step / 8)
    await page.waitForTimeout(60)
  }
  await touch('touchEnd')
}

/** Waits before clicking, so that the click isn't taken for the second one of a double tap. */
const clickAfterPause = (page: Page) => async (x: number, y: number) => {
  await page.waitForTimeout(300)
  await page.mouse.click(x, y)
}

test('a sheet closes on the back key, an outside tap or a downward drag; one that requires a choice stays open', async ({ browser, request }) => {
  const page = await openSamples({ browser, request })
  const sheet = topPage(page).getByRole('dialog')
  // The second tap of a double tap doesn't close the sheet that the first tap opened.
  await button(page, '底部弹层').dblclick({ delay: 20, position: { x: 5, y: 5 } })
  // If the second tap did close the sheet, it would still be visible while it slides away. Waiting
  // keeps the next check from passing too early.
  await waitForAnimations(page)
  await expect(sheet).toBeVisible()
  await simulatePhoneEvent(page, 'back')
  const beside = clickAfterPause(page)
  // Functions, because each gesture must run only after the loop has opened the sheet again. The
  // names show up in the failure message.
  const ways: [string, () => Promise<unknown>][] = [
    ['back key', () => simulatePhoneEvent(page, 'back')],
    ['beside', () => beside(200, 60)],
    ['pull', () => dragDown(page, sheet, 140)],
  ]
  for (const [way, close] of ways) {
    await button(page, '底部弹层').click()
    await expect(sheet).toBeFocused()
    // A drag measures the sheet's position first, so the sheet has to be at rest.
    await waitForAnimations(page)
    await close()
    await expect(sheet, way).toBeHidden()
    // The back key must be used up by the sheet and not leave the page as well.
    await expectPage(page, 'pages/samples')
  }

  await button(page, '选项').click()
  await waitForAnimations(page)
  await page.mouse.click(200, 60)
  await dragDown(page, sheet, 140)
  // Gives a sheet that wrongly closes the time to vanish before the check. Of the three ways, only
  // the back key may close this one.
  await waitForAnimations(page)
  await expect(sheet).toBeVisible()
  await simulatePhoneEvent(page, 'back')
  await expect(sheet).toBeHidden()
})

test('a transparent page closes on the back key, Escape, an outside tap or a downward drag, and the page below keeps running', async ({ browser, request }) => {
  const page = await openSamples({ browser, request })
  const beside = clickAfterPause(page)
  const ways: [string, () => Promise<unknown>][] = [
    ['back key', () => simulatePhoneEvent(page, 'back')],
    ['Escape', () => page.keyboard.press('Escape')],
    ['beside', () => beside(200, 180)],
    ['pull', () => dragDown(page, topPage(page).getByRole('dialog'), 140)],
  ]
  for (const [way, close] of ways) {
    await simulatePhoneEvent(page, 'open', { url: '/pages/dialog/atUser?id=1' })
    // `topPage` now means the page that has just been opened, not the samples page.
    await expect(topPage(page).getByRole('dialog', { name: '选择提醒的人' })).toBeFocused()
    await waitForAnimations(page)
    await close()
    await expectPage(page, 'pages/samples')
    // Searches all pages, not just the top one, so a dialog left behind underneath would be found
    // too.
    await expect(page.getByRole('dialog'), way).toHaveCount(0)
  }
  // Opening a sheet shows that the page below still responds after being covered four times.
  await button(page, '底部弹层').click()
  await expect(topPage(page).getByRole('dialog', { name: '底部弹层' })).toBeVisible()
})

test('a dialog moves the focus into itself and returns it on closing', async ({ browser, request }) => {
  const page = await openSamples({ browser, request })
  const opener = button(page, '对话框')
  // Opened from the keyboard, so that the focus has a known place to return to at the end.
  await opener.focus()
  await page.keyboard.press('Enter')
  const dialog = page.getByRole('alertdialog')
  await expect(dialog).toBeFocused()
  // While the dialog itself has the focus, Enter must not choose a button. If it did, the dialog
  // would be gone and Tab couldn't reach its cancel button.
  await page.keyboard.press('Enter')
  await page.keyboard.press('Tab')
  await expect(dialog.getByRole('button', { name: '取消' })).toBeFocused()
  // A notice that has arrived meanwhile follows at once.
  await page.getByText('告知', { exact: true }).evaluate((notice: HTMLElement) => notice.click())
  await page.keyboard.press('Escape')
  await expect(page.getByRole('alertdialog', { name: '登录提示' })).toBeFocused()
  // No name is given, so this also requires the notice to have exactly one button.
  await dialog.getByRole('button').click()
  await expect(dialog).toBeHidden()
  // The focus goes back to the first opener, although a second dialog came in between.
  await expect(opener).toBeFocused()
})

test('the keypad accepts six digits by tap or keyboard', async ({ browser, request }) => {
  const page = await openSamples({ browser, request })
  await button(page, '打开').click()
  const keypad = topPage(page).getByRole('group', { name: '数字键盘' })
  // The exact match matters: a seventh digit that slipped through would otherwise go unnoticed.
  const shown = (digits: string) => expect(topPage(page).getByText(digits, { exact: true })).toBeVisible()
  for (const digit of '3141592')
    await keypad.getByRole('button', { name: digit, exact: true }).click()
  // Seven digits were tapped, and the last one, 2, is ignored.
  await shown('314159')
  // From 314159, the delete key leaves 31415, Backspace leaves 3141, and typing 8 gives 31418.
  await keypad.getByRole('button', { name: '删除' }).click()
  await page.keyboard.press('Backspace')
  await page.keyboard.press('8')
  await shown('31418')
})

test('a field waits for pinyin input to finish, and keeps the keyboard open when it is cleared', async ({ browser, request }) => {
  const page = await openSamples({ browser, request })
  const words = topPage(page).getByPlaceholder('说点什么')
  const left = topPage(page).getByLabel('还可输入')
  await words.fill('')
  await expect(left).toHaveText('50')
  const inputMethod = await createInputMethod(page)
  await inputMethod.compose('hao')
  await expect(words).toHaveValue('hao')
  // The three letters are visible but don't count yet; otherwise 47 would be left. Only the
  // finished character takes one off the 50.
  await expect(left).toHaveText('50')
  await inputMethod.write('hao', '好')
  await expect(left).toHaveText('49')

  const name = topPage(page).getByLabel('昵称')
  await name.fill('小满')
  await button(page, '清空').click()
  await expect(name).toHaveValue('')
  // On a phone, losing the focus would close the keyboard.
  await expect(name).toBeFocused()
})

test('fields hold and send exactly what an input method shows', async ({ browser, request }) => {
  const page = await openSamples({ browser, request })
  const { compose, write, pressEnterOnScreen } = await createInputMethod(page)
  const chat = topPage(page).getByRole('region', { name: '输入栏 EditorPage' })
  const comments = topPage(page).getByRole('region', { name: '评论 TextSendBar' })
  const name = topPage(page).getByLabel('昵称')
  const cardNumber = topPage(page).getByPlaceholder('请填写银行卡号')
  const tap = (place: Locator, label: string) => place.getByRole('button', { name: label, exact: true }).click()
  // The newest entry comes first. Comments are read from this list too, marked with the word
  // `comment`.
  const lastSent = () => chat.getByRole('listitem').first().textContent()
  // In Safari on Macs, the composition has ended before the Enter that ends it.
  const pressEnterInSafari = (field: Locator) => field.dispatchEvent('keydown', { key: 'Enter', code: 'Enter', keyCode: 229 })

  // The cases run in order on one page and depend on it: some type without clicking a field first,
  // using the focus left by the case before. The last two leave the samples page, so they have to
  // stay at the end.
  const cases: [title: string, type: () => Promise<unknown>, result: () => Promise<string | null>, expected: string][] = [
    ['a word behind an emoji', async () => {
      await chat.getByRole('textbox').click()
      await write('nihao', '你好')
      await tap(chat, '表情')
      await tap(chat, '{微笑}')
      // No click returns to the field: typing must simply go on behind the emoji.
      await write('mingtianjian', '明天见')
      await tap(chat, '发送')
    }, lastSent, '"你好{微笑}明天见"'],
    ['an unfinished last word in a message', async () => {
      await write('OK', 'OK ')
      await compose('thanks')
      await tap(chat, '发送')
    }, lastSent, '"OK thanks"'],
    ['two lines', async () => {
      await write('yi', '一')
      await pressEnterOnScreen()
      await write('er', '二')
      await tap(chat, '发送')
    }, lastSent, '"一\\n二"'],
    ['an unfinished last word in a comment', async () => {
      await comments.getByRole('textbox').click()
      await write('very', 'very ')
      await compose('nice')
      await tap(comments, '发送')
    }, lastSent, 'comment very nice'],
    ['the comment after it', async () => {
      await write('haode', '好的')
      // This Enter only ends the word. If it sent the comment, the last entry would be `comment
      // OK` instead of `comment 好的OK`.
      await pressEnterInSafari(comments.getByRole('textbox'))
      await compose('OK')
      await pressEnterOnScreen()
    }, lastSent, 'comment 好的OK'],
    ['a cleared name', async () => {
      await name.click()
      await compose('lin')
      await tap(topPage(page), '清空')
      await write('anna', 'Anna')
    }, () => name.inputValue(), 'Anna'],
    ['digits that are grouped', async () => {
      await openPage(page, '/pages/bank_card/add_card')
      await cardNumber.click()
      await write('62284', '62284')
      // The field now holds 622848001, shown in groups of four. The second part must join the
      // group begun by the first, across the space.
      await write('8001', '8001')
    }, () => cardNumber.inputValue(), '6228 4800 1'],
    ['an unfinished last word in a remark', async () => {
      await openPage(page, '/pages/member/user_remarks?uid=1')
      await topPage(page).getByPlaceholder('请输入备注').click()
      await write('Anna', 'Anna ')
      await compose('Lin')
      await pressEnterOnScreen()
    }, async () => JSON.stringify(await receivedRequests(request, '/friend/alias')), '"alias":"Anna Lin"'],
  ]
  for (const [title, type, result, expected] of cases) {
    await type()
    // Sending takes a moment, so the result is read repeatedly. It may contain more than the
    // expected text; where quotes are part of that text, they pin down its start and end.
    await expect.poll(result, title).toContain(expected)
  }
})

test('a QR code with a logo can be scanned and changes with its text', async ({ browser, request }) => {
  const page = await openSamples({ browser, request })
  const code = topPage(page).getByAltText('二维码')
  const read = async () => {
    const pixels = await code.evaluate(async (image: HTMLImageElement) => {
      // An image that hasn't finished loading would leave the canvas blank.
      await image.decode()
      const canvas = new OffscreenCanvas(image.naturalWidth, image.naturalHeight)
      const context = canvas.getContext('2d')!
      context.drawImage(image, 0, 0)
      // Spread into a plain array, since the pixels have to be serialised on their way from the
      // browser to the test.
      return [...context.getImageData(0, 0, canvas.width, canvas.height).data]
    })
    // The size must fit the pixel data, so the image has to be 200 by 200. Without a readable code
    // the result is undefined, which lets the poll below try again.
    return jsQR(new Uint8ClampedArray(pixels), 200, 200)?.data
  }
  expect(await read()).toBe('https://example.com/a')
  await button(page, '换一个').click()
  await expect.poll(read).toBe('https://example.com/b')
})

test('the compact input bar sends its text, and the customer service chat has no call buttons', async ({ browser, request }) => {
  const page = await openSamples({ browser, request })
  const bar = topPage(page).getByRole('region', { name: '输入栏 EditorPage' })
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
  // Seeing another entry first proves that the panel is open; a closed panel would hide the call
  // button as well.
  await expect(bar.getByRole('button', { name: '名片' })).toBeVisible()
  await expect(bar.getByRole('button', { name: '语音通话' })).toBeHidden()
})
