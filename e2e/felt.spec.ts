import { chatWith } from './chats'
import { appOf, button, field, hint, newFriends, newPerson, onPage, onTop, open, panel } from './people'
import { expect, test } from './test'

test('a hint lets taps through to the field below it', async ({ browser, request }) => {
  const page = await appOf(browser, await newPerson(request, '林夏'), '/#/pages/search/addfriend')
  const wanted = field(page, '查找手机号')
  await wanted.press('Enter')
  await hint(page, '请输入要查找手机号')
  await wanted.blur()
  await wanted.click({ timeout: 1500 })
  await expect(wanted).toBeFocused()
})

test('a field that the keyboard would cover moves up with its page, and back', async ({ page }) => {
  const KEYBOARD = 400
  await page.goto('/#/pages/auth/register')
  const [first, last] = [field(page, '请输入昵称'), field(page, '请输入登录密码')]
  const place = async () => Math.round((await first.boundingBox())!.y)
  await expect(last).toBeVisible()
  const before = await place()

  await last.focus()
  await panel(page, 'keyboard', { height: KEYBOARD })
  const free = page.viewportSize()!.height - KEYBOARD
  await expect.poll(async () => (await last.boundingBox())!.y + (await last.boundingBox())!.height).toBeLessThan(free)
  await first.focus()
  await expect.poll(place).toBe(before)
  await last.focus()
  await expect.poll(place).toBeLessThan(before)
  await panel(page, 'keyboard', { height: 0 })
  await expect.poll(place).toBe(before)
})

test('a link that is delivered twice opens one page', async ({ browser, request }) => {
  const [me, anna] = await newFriends(request, '林夏', '安娜')
  const page = await appOf(browser, me)
  await onPage(page, 'pages/index/index')
  const link = { text: `kvtim://{"t":0,"i":${anna.user.id}}` }
  await panel(page, 'link', link)
  await panel(page, 'link', link)
  await onPage(page, 'pages/member/user_info')
  // The second one would open as long after its delivery.
  await page.waitForTimeout(1000)
  await panel(page, 'back')
  await onPage(page, 'pages/index/index')
})

test('the line above the app is white on the pages that say so', async ({ browser, request }) => {
  const page = await appOf(browser, await newPerson(request, '林夏'))
  const ground = page.locator('meta[name=theme-color]')
  await expect(ground).toHaveAttribute('content', '#F8F8F8')
  await open(page, '/pages/member/permission?id=2')
  await expect(ground).toHaveAttribute('content', '#0F1015')
  await panel(page, 'back')
  await expect(ground).toHaveAttribute('content', '#F8F8F8')
})

test('whoever has asked to be a friend reads that, and finds no second button', async ({ browser, request }) => {
  const [me, other] = [await newPerson(request, '林夏'), await newPerson(request, '周行')]
  const page = await appOf(browser, me, `/#/pages/member/user_info?uid=${other.user.id}`)
  await button(page, '去添加').click()
  await button(page, '申请添加对方为朋友').click()
  await onPage(page, 'pages/member/user_info')
  await expect(onTop(page).getByText('等待验证')).toBeVisible()
  await expect(button(page, '去添加')).toHaveCount(0)
})

test('whoever has no room left for drafts reads so', async ({ browser, request }) => {
  const [me, anna] = await newFriends(request, '林夏', '安娜')
  const page = await appOf(browser, me, chatWith(anna))
  await page.evaluate(() => {
    for (let size = 4_000_000; size >= 1; size /= 2) {
      try {
        localStorage.setItem(`fill${size}`, 'x'.repeat(size))
        localStorage.setItem(`fill again${size}`, 'x'.repeat(size))
      }
      catch {}
    }
  })
  await onTop(page).getByRole('textbox', { name: '消息' }).click()
  await page.keyboard.insertText('写了一半的话'.repeat(20))
  await hint(page, '存储空间不足，草稿和登录状态可能不会保留')
})
