import type { Locator, Page } from '@playwright/test'
import { Buffer } from 'node:buffer'
import { toBuffer } from 'qrcode'
import { chat, chatOfGroup, chatWith, holdPicture, message, say, sendPicture, sentence } from './chats'
import { appOf, ask, button, dev, hint, newFriends, onPage, onTop } from './people'
import { expect, test } from './test'

const said = (page: Page, text: string | RegExp) => message(page, text).locator('[data-said]')
const entry = (page: Page, name: string) => page.getByRole('menuitem', { name, exact: true })
const tick = (page: Page, name: string) => onTop(page).getByRole('checkbox', { name, exact: true })

/** A finger that rests until the menu stands */
async function hold(place: Locator) {
  const page = place.page()
  // The last one may still be fading.
  await expect(page.getByRole('menu')).toHaveCount(0)
  await place.scrollIntoViewIfNeeded()
  const { x, y, width, height } = (await place.boundingBox())!
  const finger = await page.context().newCDPSession(page)
  await finger.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x: x + width / 2, y: y + height / 2 }] })
  await expect(page.getByRole('menu')).toBeVisible()
  await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
}

async function choose(page: Page, text: string | RegExp, action: string) {
  await hold(said(page, text))
  await entry(page, action).click()
}

test('a held message offers what fits it, beside it, and can be taken back only by its author', async ({ browser, request }) => {
  const [me, other] = await newFriends(request, '陈雨', '林晓峰')
  const [mine, theirs] = await Promise.all([appOf(browser, me, chatWith(other)), appOf(browser, other, chatWith(me))])
  await say(mine, '写错的 a&amp;b{微笑}')
  await expect(said(theirs, '写错的')).toBeVisible()
  await expect(message(mine, '写错的').getByRole('img', { name: '已读' })).toBeVisible()

  const before = await said(mine, '写错的').boundingBox()
  await sentence(mine).focus()
  await hold(said(mine, '写错的'))
  await expect(mine.getByRole('menuitem')).toHaveText(['复制', '删除', '转发', '撤回', '收藏', '多选', '引用'])
  expect(await said(mine, '写错的').boundingBox()).toEqual(before)
  await expect(sentence(mine)).toBeFocused()
  const [menu, bubble] = [(await mine.getByRole('menu').boundingBox())!, before!]
  expect(menu.x).toBeGreaterThanOrEqual(0)
  expect(menu.x + menu.width).toBeLessThanOrEqual(390)
  expect(menu.y >= bubble.y + bubble.height || menu.y + menu.height <= bubble.y).toBe(true)
  // The tap beside it only closes it.
  await button(mine, '聊天信息').click()
  await expect(mine.getByRole('menu')).toHaveCount(0)
  await onPage(mine, 'pages/dialog/index')

  await mine.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await choose(mine, '写错的', '复制')
  await expect(mine.getByText('已复制到粘贴板')).toBeVisible()
  expect(await mine.evaluate(() => navigator.clipboard.readText())).toBe('写错的 a&amp;b{微笑}')

  await hold(said(theirs, '写错的'))
  await expect(entry(theirs, '撤回')).toHaveCount(0)
  await entry(theirs, '引用').click()
  await expect(sentence(theirs)).toBeFocused()
  await theirs.keyboard.insertText('哪里错了')
  await button(theirs, '发送').click()
  await expect(message(mine, '哪里错了').locator('blockquote')).toContainText('您：写错的')

  await mine.context().setOffline(true)
  await choose(mine, /^(?!.*哪里).*写错的/s, '撤回')
  await hint(mine, '网络连接失败，请稍后重试')
  await expect(said(mine, /^(?!.*哪里).*写错的/s)).toBeVisible()
  await mine.context().setOffline(false)
  await choose(mine, /^(?!.*哪里).*写错的/s, '撤回')
  await expect(message(mine, /您撤回了一条消息，您可以选择\s*重新编辑/)).toBeVisible()
  await expect(message(theirs, '陈雨撤回了一条消息')).toBeVisible()
  await button(mine, '重新编辑').click()
  await expect(sentence(mine)).toContainText('写错的 a&amp;b')

  await choose(mine, '哪里错了', '删除')
  await expect(message(mine, '哪里错了')).toHaveCount(0)
  await expect(said(theirs, '哪里错了')).toBeVisible()
  await dev(request, 'fault', { path: '/message', mode: 'slow', ms: 3000 })
  await say(mine, '慢慢来')
  await hold(said(mine, '慢慢来'))
  await expect(entry(mine, '撤回')).toHaveCount(0)
})

test('ticked messages go on one by one or as one record, and ticks never mix a person and a group', async ({ browser, request }) => {
  const [me, other, anna] = await newFriends(request, '甲', '乙', '安娜')
  await ask(request, me, 'POST', '/friend/alias', { uid: other.user.id, alias: '老乙' })
  const group = await ask(request, me, 'POST', '/group', { name: '周末', idList: [other.user.id, anna.user.id] })
  const [mine, annas] = await Promise.all([appOf(browser, me, chatWith(other)), appOf(browser, anna, chatOfGroup(group))])
  for (const text of ['第一句', '第二句', '第三句'])
    await say(mine, text)
  await expect(message(mine, '第三句').locator('.spinner')).toHaveCount(0)

  await choose(mine, '第一句', '多选')
  await button(mine, '转发').click()
  await expect(mine.getByText('请先选择消息哦！')).toBeVisible()
  for (const box of await tick(mine, '选择甲的消息').all())
    await box.click()
  await button(mine, '转发').click()
  await mine.getByRole('button', { name: '合并转发' }).click()
  await expect(onTop(mine).getByRole('heading', { name: '选择接收人' })).toBeVisible()
  await button(mine, '确定(0)').click()
  await hint(mine, '请先选接收人')
  await onTop(mine).getByPlaceholder('输入关键字搜索').fill('老乙')
  await expect(onTop(mine).getByRole('checkbox')).toHaveText(['老乙'])
  await onTop(mine).getByPlaceholder('输入关键字搜索').fill('')
  await button(mine, '选择群聊').click()
  await tick(mine, '周末').click()
  await button(mine, '确定(1)').click()
  await hint(mine, '转发成功')
  await onPage(mine, 'pages/dialog/index')

  const record = chat(annas).getByRole('button', { name: '甲与乙的聊天记录' })
  await expect(record).toContainText('甲: 第二句')
  const [{ content }] = await ask(request, anna, 'GET', `/message/lookup/group?id=${group}`)
  expect(content).not.toContain('老乙')
  await record.click()
  await expect(onTop(annas).getByRole('heading', { name: '甲与乙的聊天记录' })).toBeVisible()
  await expect(onTop(annas).getByRole('article')).toHaveText([/甲.*第一句/, /甲.*第二句/, /甲.*第三句/])
  await annas.goBack()

  await choose(mine, '第一句', '多选')
  await tick(mine, '选择甲的消息').nth(2).click()
  await tick(mine, '选择甲的消息').nth(0).click()
  await button(mine, '转发').click()
  await mine.getByRole('button', { name: '逐条转发' }).click()
  await tick(mine, '周末').click()
  await dev(request, 'fault', { path: '/message/forward', mode: 'refuse', message: '服务器繁忙' })
  await button(mine, '确定(1)').click()
  await hint(mine, '服务器繁忙')
  await button(mine, '确定(1)').click()
  await hint(mine, '转发成功')
  await expect(chat(annas).getByRole('article').locator('[data-said]')).toHaveText([/聊天记录/, '第一句', '第三句'])
})

test('readers are told by name, and a voice is written down', async ({ browser, request }) => {
  const [me, anna, bo, carl] = await newFriends(request, '陈雨', '安娜', '博文', '卡尔')
  const group = await ask(request, me, 'POST', '/group', { name: '周末', idList: [anna, bo, carl].map(({ user }) => user.id) })
  const mine = await appOf(browser, me, chatOfGroup(group))
  await say(mine, '明早八点')
  await appOf(browser, anna, chatOfGroup(group))
  await appOf(browser, bo, chatOfGroup(group))
  await button(mine, '2人已读').click()
  const sheet = mine.getByRole('dialog', { name: '消息接收人列表' })
  await expect(sheet.getByRole('tab')).toHaveText(['已读(2)', '未读(1)'])
  await expect(sheet).toContainText('安娜')
  await sheet.getByRole('tab', { name: '未读' }).click()
  await expect(sheet.getByRole('tabpanel')).toHaveText('卡尔')
  await mine.goBack()

  await appOf(browser, carl, chatOfGroup(group))
  await button(mine, '3人已读').click()
  await sheet.getByRole('tab', { name: '未读' }).click()
  await expect(sheet.getByText('全部成员已读')).toBeVisible()
  await mine.goBack()

  await ask(request, anna, 'POST', '/message/group', { groupId: group, content: JSON.stringify({ file: 'a.m4a', length: 3 }), format: 2, title: '{}' })
  await button(mine, '转文字').click()
  await hint(mine, '未识别到文字')
  await mine.route('**/message/voiceTransitionText', route => route.fulfill({ json: { code: 200, message: '', data: '我带早饭' } }))
  await button(mine, '转文字').click()
  await expect(message(mine, '我带早饭')).toBeVisible()
  await expect(button(mine, '转文字')).toHaveCount(0)
})

test('the older page hands on a message that only the server knows', async ({ browser, request }) => {
  const [me, anna, bo] = await newFriends(request, '陈雨', '安娜', '博文')
  const mid = await ask(request, anna, 'POST', '/message', { uid: me.user.id, content: '门票订好了', format: 0 })
  const [mine, bos] = await Promise.all([appOf(browser, me, `/#/pages/dialog/share?mid=${mid}`), appOf(browser, bo, chatWith(me))])
  await onTop(mine).getByRole('tab', { name: '联系人' }).click()
  await button(mine, '博文').click()
  await expect(mine.getByRole('alertdialog')).toContainText('转发消息给博文门票订好了')
  await mine.getByRole('alertdialog').getByRole('button', { name: '确定' }).click()
  await expect(mine.getByText('转发成功！')).toBeVisible()
  await expect(said(bos, '门票订好了')).toBeVisible()
  await onPage(mine, 'pages/index/index')
  await expect(onTop(mine).getByRole('button', { name: /博文.*您：门票订好了/ })).toBeVisible()

  const stranger = await appOf(browser, bo, `/#/pages/dialog/share?mid=${mid}`)
  await onPage(stranger, 'pages/index/index')
})

test('an invitation goes to chats and friends who were ticked on two pages, and not to whoever has gone', async ({ browser, request }) => {
  const [me, anna, bo, carl] = await newFriends(request, '陈雨', '安娜', '博文', '卡尔')
  await ask(request, anna, 'POST', '/message', { uid: me.user.id, content: '周会, 会议号: 123456, 时间: 2030-01-09 10:00', format: 30 })
  await ask(request, bo, 'POST', '/message', { uid: me.user.id, content: '在吗', format: 0 })
  const mine = await appOf(browser, me, chatWith(anna))
  await choose(mine, '会议邀请', '转发')
  await tick(mine, '博文').click()
  await button(mine, '选择联系人').click()
  await expect(tick(mine, '博文')).toBeChecked()
  await tick(mine, '卡尔').click()

  await ask(request, bo, 'DELETE', `/friend/${me.user.id}`)
  await expect(tick(mine, '博文')).toHaveCount(0)
  await button(mine, '确定(2)').click()
  await hint(mine, '没有转发：对方已不是您的好友，“博文”')
  await expect(button(mine, '确定(1)')).toBeVisible()
  await button(mine, '确定(1)').click()
  await hint(mine, '转发成功')
  await onPage(mine, 'pages/dialog/index')
  const carls = await appOf(browser, carl, chatWith(me))
  await expect(message(carls, '会议邀请')).toContainText('123456')
  expect(await ask(request, bo, 'GET', `/message/lookup/p2p?id=${me.user.id}`)).toHaveLength(1)
})

test('a picture has its code read as a scanned one is, and goes from the screen when it is taken back', async ({ browser, request }) => {
  const [me, anna] = await newFriends(request, '陈雨', '安娜')
  const plain = Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==', 'base64')
  const pictures = { 'plain.png': plain, 'code.png': await toBuffer(`http://localhost/share/pages/index/user?t=0&i=${anna.user.id}`, { width: 300 }) }
  for (const [name, buffer] of Object.entries(pictures)) {
    await sendPicture(request, anna, me, name, buffer)
  }
  const page = await appOf(browser, me, chatWith(anna))
  const shown = button(page, '查看图片')
  await shown.first().click()
  await holdPicture(page)
  await page.getByRole('button', { name: '识别二维码' }).click()
  await expect(page.getByText('无效二维码')).toBeVisible()
  const [, first] = await ask(request, anna, 'GET', `/message/lookup/p2p?id=${me.user.id}`)
  await ask(request, anna, 'DELETE', `/message/revoke/${first.id}?action=0`)
  await expect(page.getByText('图片已撤回')).toBeVisible()
  await page.getByRole('button', { name: '关闭' }).click()
  await shown.last().click()
  await holdPicture(page)
  await page.getByRole('button', { name: '识别二维码' }).click()
  await onPage(page, 'pages/member/user_info')
  await expect(onTop(page).getByText('安娜').first()).toBeVisible()
})
