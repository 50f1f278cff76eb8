import { chatAddress } from './chats'
import { button, createFriends, createPerson, expectHint, expectPage, fieldByPlaceholder, openApp, openPage, simulatePhoneEvent, topPage } from './people'
import { expect, test } from './test'

test('a toast doesn\'t block taps on the field below it', async ({ browser, request }) => {
  const page = await openApp(browser, await createPerson(request, '林夏'), '/#/pages/search/addfriend')
  const wanted = fieldByPlaceholder(page, '查找手机号')
  await wanted.press('Enter')
  await expectHint(page, '请输入要查找手机号')
  await wanted.blur()
  await wanted.click({ timeout: 1500 })
  await expect(wanted).toBeFocused()
})

test('a field that the keyboard would cover moves up, and back afterwards', async ({ page }) => {
  const KEYBOARD = 400
  await page.goto('/#/pages/auth/register')
  const [first, last] = [fieldByPlaceholder(page, '请输入昵称'), fieldByPlaceholder(page, '请输入登录密码')]
  const place = async () => Math.round((await first.boundingBox())!.y)
  await expect(last).toBeVisible()
  const before = await place()

  await last.focus()
  await simulatePhoneEvent(page, 'keyboard', { height: KEYBOARD })
  const free = page.viewportSize()!.height - KEYBOARD
  await expect.poll(async () => (await last.boundingBox())!.y + (await last.boundingBox())!.height).toBeLessThan(free)
  await first.focus()
  await expect.poll(place).toBe(before)
  await last.focus()
  await expect.poll(place).toBeLessThan(before)
  await simulatePhoneEvent(page, 'keyboard', { height: 0 })
  await expect.poll(place).toBe(before)
})

test('on Android, the message field stays in place while a panel replaces the keyboard', async ({ browser, request }) => {
  const [me, anna] = await createFriends(request, '林夏', '安娜')
  const page = await openApp(browser, me, chatAddress(anna))
  const field = topPage(page).getByRole('textbox', { name: '消息' })
  await field.click()
  // The open keyboard halves the window.
  await page.setViewportSize({ width: 390, height: 480 })
  const place = async () => (await field.boundingBox())!.y
  const before = await place()
  const highest = await button(page, '表情').evaluate(async (tapped) => {
    const field = document.activeElement!
    const end = performance.now() + 250
    const places: number[] = []
    ;(tapped as HTMLElement).click()
    while (performance.now() < end) {
      places.push(field.getBoundingClientRect().y)
      await new Promise(requestAnimationFrame)
    }
    return Math.min(...places)
  })
  expect(highest).toBe(before)
  await page.setViewportSize({ width: 390, height: 844 })
  await expect.poll(place).toBeGreaterThan(before)
})

test('a link delivered twice opens one page', async ({ browser, request }) => {
  const [me, anna] = await createFriends(request, '林夏', '安娜')
  const page = await openApp(browser, me)
  await expectPage(page, 'pages/index/index')
  const link = { text: `kvtim://{"t":0,"i":${anna.user.id}}` }
  await simulatePhoneEvent(page, 'link', link)
  await simulatePhoneEvent(page, 'link', link)
  await expectPage(page, 'pages/member/user_info')
  // A second page would open after the same delay as the first.
  await page.waitForTimeout(1000)
  await simulatePhoneEvent(page, 'back')
  await expectPage(page, 'pages/index/index')
})

test('the phone\'s status bar has white text on pages that request it', async ({ browser, request }) => {
  const page = await openApp(browser, await createPerson(request, '林夏'))
  const ground = page.locator('meta[name=theme-color]')
  await expect(ground).toHaveAttribute('content', '#F8F8F8')
  await openPage(page, '/pages/member/permission?id=2')
  await expect(ground).toHaveAttribute('content', '#0F1015')
  await simulatePhoneEvent(page, 'back')
  await expect(ground).toHaveAttribute('content', '#F8F8F8')
})

test('the profile of a person with a pending friend request says so and has no second request button', async ({ browser, request }) => {
  const [me, other] = [await createPerson(request, '林夏'), await createPerson(request, '周行')]
  const page = await openApp(browser, me, `/#/pages/member/user_info?uid=${other.user.id}`)
  await button(page, '去添加').click()
  await button(page, '申请添加对方为朋友').click()
  await expectPage(page, 'pages/member/user_info')
  await expect(topPage(page).getByText('等待验证')).toBeVisible()
  await expect(button(page, '去添加')).toHaveCount(0)
})

test('a full storage is reported when a draft can\'t be saved', async ({ browser, request }) => {
  const [me, anna] = await createFriends(request, '林夏', '安娜')
  const page = await openApp(browser, me, chatAddress(anna))
  await page.evaluate(() => {
    for (let size = 4_000_000; size >= 1; size /= 2) {
      try {
        localStorage.setItem(`fill${size}`, 'x'.repeat(size))
        localStorage.setItem(`fill again${size}`, 'x'.repeat(size))
      }
      catch {}
    }
  })
  await topPage(page).getByRole('textbox', { name: '消息' }).click()
  await page.keyboard.insertText('写了一半的话'.repeat(20))
  await expectHint(page, '存储空间不足，草稿和登录状态可能不会保留')
})
