/*
 * Follows a user's own profile in a real browser: a new name, a new avatar, and the entries on her
 * centre page. The first two tests keep two signed-in pages open, `his` and `hers`. She edits on
 * hers while his page is watched without being reloaded, so the change has to reach him by itself.
 * Before a save succeeds, `devRequest` makes the server refuse it once, and the same action is
 * then repeated to show that the refusal did no damage.
 */
import type { Page } from '@playwright/test'
import { chatAddress, sendMessage } from './chats'
import { button, createFriends, devRequest, expectHint, expectPage, fieldByPlaceholder, openApp, receivedRequests, requestAs, simulatePhoneEvent, tabButton, tapAndPause, topPage } from './people'
import { expect, test } from './test'

const chats = (page: Page) => page.getByRole('tabpanel', { name: '消息' })
/**
 * Limited to the topmost page, because Playwright refuses to click when a locator matches several
 * elements, and a page lying below may have a button of the same name.
 */
const row = (page: Page, name: string) => topPage(page).getByRole('button', { name })

test('a new name appears on the user\'s pages and for friends without a reload', async ({ browser, request }) => {
  const [anna, bo] = await createFriends(request, '安娜', '博文')
  const his = await openApp(browser, bo)
  // Her message puts a chat into his list, so that there is a name to watch. The assertions on
  // `listitem` expect a single match, so a second chat in his list would make them fail.
  await requestAs(request, anna, 'POST', '/message', { uid: bo.user.id, content: '早上好', format: 0 })
  await expect(chats(his).getByRole('listitem')).toContainText('安娜')

  const hers = await openApp(browser, anna, '/#/pages/index/center')
  await tapAndPause(row(hers, '个人信息'))
  await tapAndPause(row(hers, '昵称'))
  const name = fieldByPlaceholder(hers, '输入您的昵称')
  await expect(name).toBeFocused()
  // Spaces alone count as an empty name. The alert appears and the server has received nothing
  // under `/user/name`, so the page itself does the check before sending.
  await name.fill('   ')
  await button(hers, '保存').click()
  await expect(topPage(hers).getByRole('alert')).toHaveText('输入您的昵称')
  expect(await receivedRequests(request, '/user/name')).toEqual([])

  // An `&` would cut the name short if it were put unescaped into a form body or a query.
  await name.fill('安娜 & 小满')
  await devRequest(request, 'fault', { path: '/user/name', mode: 'refuse', message: '昵称含有违规内容' })
  await button(hers, '保存').click()
  await expectHint(hers, '昵称含有违规内容')
  // The refused text has to stay in the field, because the next tap on 保存 sends it without typing
  // it again.
  await expect(name).toHaveValue('安娜 & 小满')
  await button(hers, '保存').click()
  await expectHint(hers, '保存成功')
  await expectPage(hers, 'pages/member/account')
  await expect(row(hers, '昵称')).toContainText('安娜 & 小满')
  await expect(chats(his).getByRole('listitem')).toContainText('安娜 & 小满')

  await row(hers, '性别').click()
  // `exact` is needed because Playwright otherwise accepts names that merely contain 女.
  await topPage(hers).getByRole('button', { name: '女', exact: true }).click()
  await button(hers, '确认').click()
  await expect(row(hers, '性别')).toContainText('女')
  await tapAndPause(button(hers, '返回'))
  await expect(topPage(hers).getByText('安娜 & 小满')).toBeVisible()
})

test('a cropped avatar appears at once in all places', async ({ browser, request }) => {
  const [anna, bo] = await createFriends(request, '安娜', '博文')
  const his = await openApp(browser, bo, chatAddress(anna))
  await requestAs(request, anna, 'POST', '/message', { uid: bo.user.id, content: '看我的新头像', format: 0 })
  const seen = topPage(his).getByRole('article').locator('img').first()
  // The address of the new picture isn't known beforehand, so the old one is remembered and the
  // test checks that it changes.
  const before = await seen.getAttribute('src')

  const hers = await openApp(browser, anna, '/#/pages/index/center')
  await tapAndPause(row(hers, '个人信息'))
  const own = row(hers, '头像').locator('img').first()
  const earlier = await own.getAttribute('src')
  const pick = async () => {
    // Waiting for the file chooser starts before the tap. If the tap came first, the event could
    // pass unnoticed and the test would hang.
    const [chooser] = await Promise.all([hers.waitForEvent('filechooser'), row(hers, '头像').click()])
    await chooser.setFiles('docs/mivora.webp')
    await hers.getByRole('button', { name: '完成', exact: true }).click()
  }
  await devRequest(request, 'fault', { path: '/file/upload/sign', mode: 'refuse', message: '请稍后再试' })
  await pick()
  await expectHint(hers, '请稍后再试')
  await expect(own).toHaveAttribute('src', earlier!)
  await pick()
  await expect(own).not.toHaveAttribute('src', earlier!)
  await expect(seen).not.toHaveAttribute('src', before!)
  // A changed address doesn't prove that there is a picture behind it. `decode` rejects if the
  // image can't be loaded, so two widths of 600 show that both pages really display the new file.
  const sizes = [own, seen].map(picture => picture.evaluate((image: HTMLImageElement) => image.decode().then(() => image.naturalWidth)))
  expect(await Promise.all(sizes)).toEqual([600, 600])
  const now = await own.getAttribute('src')
  await tapAndPause(button(hers, '返回'))
  await expect(topPage(hers).locator(`img[src="${now}"]`)).toBeVisible()
  await tapAndPause(tabButton(hers, '聊天'))
  await sendMessage(his, '真好看')
})

test('each entry of the common functions opens its own page', async ({ browser, request }) => {
  const [anna] = await createFriends(request, '安娜')
  const page = await openApp(browser, anna, '/#/pages/index/center')
  await expect(topPage(page).getByText(`Mivora号: ${anna.user.id}`)).toBeVisible()
  const entries = topPage(page).getByRole('region', { name: '常用功能' }).getByRole('button')
  // A list given to `toHaveText` also fixes the number and order of the entries. The loop below
  // counts to the same 13, so a new entry means changing the list, the loop and the expected size
  // together.
  await expect(entries).toHaveText(['我的动态', '交易记录', '兑换记录', '实名认证', '收藏', '表情', '主题换肤', '分享', '在线客服', '主播中心', '关注我们', '意见反馈', 'Orvane支付'])
  // Being a set, it exposes entries that share a page: if two of the 13 led to the same one, its
  // size would be 12.
  const opened = new Set<string | null>()
  for (let place = 0; place < 13; place++) {
    await tapAndPause(entries.nth(place))
    await expect(topPage(page)).not.toHaveAttribute('data-page', 'pages/index/center')
    opened.add(await topPage(page).getAttribute('data-page'))
    await simulatePhoneEvent(page, 'back')
    await expectPage(page, 'pages/index/center')
    await page.waitForTimeout(100)
  }
  expect(opened.size).toBe(13)
})
