import type { Page } from '@playwright/test'
import { chatWith, say } from './chats'
import { appOf, ask, button, dev, field, follow, hint, newFriends, onPage, onTop, panel, requestsTo, tab } from './people'
import { expect, test } from './test'

const chats = (page: Page) => page.getByRole('tabpanel', { name: '消息' })
const row = (page: Page, name: string) => onTop(page).getByRole('button', { name })

test('a new name stands on the own pages and on the friend\'s, without a reload', async ({ browser, request }) => {
  const [anna, bo] = await newFriends(request, '安娜', '博文')
  const his = await appOf(browser, bo)
  await ask(request, anna, 'POST', '/message', { uid: bo.user.id, content: '早上好', format: 0 })
  await expect(chats(his).getByRole('listitem')).toContainText('安娜')

  const hers = await appOf(browser, anna, '/#/pages/index/center')
  await follow(row(hers, '个人信息'))
  await follow(row(hers, '昵称'))
  const name = field(hers, '输入您的昵称')
  await expect(name).toBeFocused()
  await name.fill('   ')
  await button(hers, '保存').click()
  await expect(onTop(hers).getByRole('alert')).toHaveText('输入您的昵称')
  expect(await requestsTo(request, '/user/name')).toEqual([])

  await name.fill('安娜 & 小满')
  await dev(request, 'fault', { path: '/user/name', mode: 'refuse', message: '昵称含有违规内容' })
  await button(hers, '保存').click()
  await hint(hers, '昵称含有违规内容')
  await expect(name).toHaveValue('安娜 & 小满')
  await button(hers, '保存').click()
  await hint(hers, '保存成功')
  await onPage(hers, 'pages/member/account')
  await expect(row(hers, '昵称')).toContainText('安娜 & 小满')
  await expect(chats(his).getByRole('listitem')).toContainText('安娜 & 小满')

  await row(hers, '性别').click()
  await onTop(hers).getByRole('button', { name: '女', exact: true }).click()
  await button(hers, '确认').click()
  await expect(row(hers, '性别')).toContainText('女')
  await follow(button(hers, '返回'))
  await expect(onTop(hers).getByText('安娜 & 小满')).toBeVisible()
})

test('a cropped picture stands at once wherever its owner is seen', async ({ browser, request }) => {
  const [anna, bo] = await newFriends(request, '安娜', '博文')
  const his = await appOf(browser, bo, chatWith(anna))
  await ask(request, anna, 'POST', '/message', { uid: bo.user.id, content: '看我的新头像', format: 0 })
  const seen = onTop(his).getByRole('article').locator('img').first()
  const before = await seen.getAttribute('src')

  const hers = await appOf(browser, anna, '/#/pages/index/center')
  await follow(row(hers, '个人信息'))
  const own = row(hers, '头像').locator('img').first()
  const earlier = await own.getAttribute('src')
  const pick = async () => {
    const [chooser] = await Promise.all([hers.waitForEvent('filechooser'), row(hers, '头像').click()])
    await chooser.setFiles('docs/mivora.webp')
    await hers.getByRole('button', { name: '完成', exact: true }).click()
  }
  await dev(request, 'fault', { path: '/file/upload/sign', mode: 'refuse', message: '请稍后再试' })
  await pick()
  await hint(hers, '请稍后再试')
  await expect(own).toHaveAttribute('src', earlier!)
  await pick()
  await expect(own).not.toHaveAttribute('src', earlier!)
  await expect(seen).not.toHaveAttribute('src', before!)
  const sizes = [own, seen].map(picture => picture.evaluate((image: HTMLImageElement) => image.decode().then(() => image.naturalWidth)))
  expect(await Promise.all(sizes)).toEqual([600, 600])
  const now = await own.getAttribute('src')
  await follow(button(hers, '返回'))
  await expect(onTop(hers).locator(`img[src="${now}"]`)).toBeVisible()
  await follow(tab(hers, '聊天'))
  await say(his, '真好看')
})

test('each of the common functions leads to a page of its own', async ({ browser, request }) => {
  const [anna] = await newFriends(request, '安娜')
  const page = await appOf(browser, anna, '/#/pages/index/center')
  await expect(onTop(page).getByText(`Mivora号: ${anna.user.id}`)).toBeVisible()
  const entries = onTop(page).getByRole('region', { name: '常用功能' }).getByRole('button')
  await expect(entries).toHaveText(['我的动态', '交易记录', '兑换记录', '实名认证', '收藏', '表情', '主题换肤', '分享', '在线客服', '主播中心', '关注我们', '意见反馈', 'Orvane支付'])
  const opened = new Set<string | null>()
  for (let place = 0; place < 13; place++) {
    await follow(entries.nth(place))
    await expect(onTop(page)).not.toHaveAttribute('data-page', 'pages/index/center')
    opened.add(await onTop(page).getAttribute('data-page'))
    await panel(page, 'back')
    await onPage(page, 'pages/index/center')
    await page.waitForTimeout(100)
  }
  expect(opened.size).toBe(13)
})
