/*
 * Checks the pages around the user's account: privacy, permissions, stored messages, identity,
 * feedback, agreements and the human check. Besides operating the app, the tests change the
 * server's state behind its back, deliver packets, make requests fail and simulate events of the
 * phone. Such a preparation has to come before the tap that meets it. Where a test expects
 * something to be absent or unchanged, it first waits for a visible sign that the app has
 * finished, since the check could otherwise pass too early.
 */
import type { Page } from '@playwright/test'
import type { Person } from './people'
import { chatAddress, groupChatAddress, message } from './chats'
import { button, createPerson, devRequest, expectHint, expectPage, fieldByPlaceholder, openApp, openPage, receivedRequests, requestAs, simulatePhoneEvent, topPage } from './people'
import { expect, test } from './test'

/**
 * A day in milliseconds, the unit of Date.now(): 24 × 60 × 60 × 1000.
 */
const DAY = 86_400_000

const setting = (page: Page, name: string) => topPage(page).getByRole('switch', { name })
/**
 * Looks in the whole page instead of the top page, and needs exactly one open dialog, because a
 * click fails if several elements match.
 */
const confirmDialog = (page: Page) => page.getByRole('alertdialog').getByRole('button', { name: '确认' }).click()

test('the setting for who can add the user shows the server\'s state, even after changes on another phone', async ({ browser, request }) => {
  const me = await createPerson(request, '林夏')
  const page = await openApp(browser, me, '/#/pages/member/privacy')
  const byPhone = setting(page, '通过手机号加我为好友')
  await expect(byPhone).toBeChecked()

  // Another phone has already turned the privacy setting off. The endpoint only toggles, so a second request would
  // turn the setting on again.
  await requestAs(request, me, 'GET', '/friend/setPhoneAdd')
  await byPhone.click()
  await expect(byPhone).not.toBeChecked()
  // Exactly one toggle has reached the server. If the app had sent its own, the value would have
  // changed back.
  expect((await requestAs(request, me, 'GET', '/user/getUserInfo')).phoneAdd).toBe(1)

  await requestAs(request, me, 'GET', '/friend/setGroupAdd')
  // The page still displays the old state here. Going to the background and returning makes it ask
  // the server again.
  await simulatePhoneEvent(page, 'hide')
  await simulatePhoneEvent(page, 'show')
  await expect(setting(page, '通过群聊加我为好友')).not.toBeChecked()

  await request.post('/dev/fault', { data: { path: '/friend/setFriendVerify', mode: 'refuse', code: 500, message: '请稍后再试' } })
  await setting(page, '加我为朋友时需要验证').click()
  // The hint shows that the refusal has arrived. Without this wait, the next check could pass
  // before the switch has reacted to the click at all.
  await expectHint(page, '请稍后再试')
  await expect(setting(page, '加我为朋友时需要验证')).toBeChecked()
})

test('the permissions page shows the system\'s state', async ({ browser, request }) => {
  const page = await openApp(browser, await createPerson(request, '林夏'), '/#/pages/member/setting')
  await simulatePhoneEvent(page, 'permission', { name: 'camera', state: 'blocked' })
  await button(page, '权限管理').click()
  await expect(setting(page, '位置信息')).toBeChecked()
  await expect(setting(page, '拍摄和照片')).not.toBeChecked()
  // The app can't grant a blocked permission itself, so the tap only leads to an explanation of
  // where to change it.
  await setting(page, '拍摄和照片').click()
  await expect(page.getByText('请在浏览器地址栏的网站设置中修改权限')).toBeVisible()
  await simulatePhoneEvent(page, 'hide')
  // The permission changes while the app is hidden, as it would in the system's settings, and the
  // page reads it again when shown.
  await simulatePhoneEvent(page, 'permission', { name: 'camera', state: 'granted' })
  await simulatePhoneEvent(page, 'show')
  await expect(setting(page, '拍摄和照片')).toBeChecked()
})

test('old group messages are deleted, personal ones are kept, and contacts are loaded again from the server', async ({ browser, request }) => {
  const me = await createPerson(request, '林夏', [1])
  await devRequest(request, 'fill', { userId: me.user.id, groups: 1, members: 3 })
  const page = await openApp(browser, me)
  const [group] = (await requestAs(request, me, 'GET', '/account/data/second')).groupList
  // The packet's own fields come last in the spread, so they can override the default receiver and
  // format.
  const say = (packet: object) => devRequest(request, 'packet', { userId: me.user.id, packet: { receiver: me.user.id, format: 0, ...packet } })
  const inGroup = { action: '3', sender: group.id, extra: 1, title: '陈雨' }
  // 61 and 59 days lie just on either side of the limit of two months. The personal message below
  // is also 61 days old, so its age alone would have it deleted.
  await say({ ...inGroup, content: '两个月前', timestamp: Date.now() - 61 * DAY })
  await say({ ...inGroup, content: '不到两个月', timestamp: Date.now() - 59 * DAY })
  await say({ action: '0', sender: 1, content: '单聊的话', timestamp: Date.now() - 61 * DAY })
  await openPage(page, groupChatAddress(group.id).slice(2))
  // Proves that the old message was there before the deletion; its absence afterwards would mean
  // nothing otherwise.
  await expect(message(page, '两个月前')).toBeVisible()
  await simulatePhoneEvent(page, 'back')

  await openPage(page, '/pages/member/currency')
  await button(page, '清空历史群聊消息').click()
  await confirmDialog(page)
  await expectHint(page, '清除群聊天消息成功')
  await openPage(page, groupChatAddress(group.id).slice(2))
  // Waiting for the newer message comes first, because a count of 0 would also be true of a chat
  // that hasn't loaded yet.
  await expect(message(page, '不到两个月')).toBeVisible()
  await expect(message(page, '两个月前')).toHaveCount(0)
  await simulatePhoneEvent(page, 'back')
  // Only the id is filled in, which is enough for the address of the chat; the cast hides the
  // other fields from the type check.
  await openPage(page, chatAddress({ user: { id: 1 } } as Person).slice(2))
  await expect(message(page, '单聊的话')).toBeVisible()
  await simulatePhoneEvent(page, 'back')

  // Creates friends on the server without notifying the app, which finds them only when it synchronises.
  await devRequest(request, 'fill', { userId: me.user.id, friends: 2 })
  await button(page, '同步数据').click()
  // The fault hits a single request: the first attempt reports a lost connection, and the second
  // one succeeds without further preparation.
  await request.post('/dev/fault', { data: { path: '/account/data/second', mode: 'drop' } })
  await button(page, '开启同步').click()
  await expectHint(page, '网络连接失败，请稍后重试')
  await button(page, '开启同步').click()
  await expectHint(page, '同步成功')
  await expectPage(page, 'pages/member/currency')
  // The name is taken from the server's answer, as the test doesn't choose the names of the
  // friends created above.
  const { friendList } = await requestAs(request, me, 'GET', '/account/data')
  await openPage(page, '/pages/index/index')
  await topPage(page).getByText('通讯录', { exact: true }).click()
  await expect(topPage(page).getByText(friendList.at(-1).name)).toBeVisible()
})

test('a verified identity is copied from the linked account, displayed masked, and can be edited', async ({ browser, request }) => {
  const page = await openApp(browser, await devRequest<Person>(request, 'signIn', { userId: 1 }), '/#/pages/member/real_name')
  await button(page, '实名认证 通过实名认证之后可进行除了交易之外的其他操作 去认证').click()
  await expect(topPage(page).getByText('1***** ******** ***X')).toBeVisible()
  // The first tap is made without accepting the agreement and must be refused; the same tap works
  // once the box is checked.
  await button(page, '确认并授权').click()
  await expectHint(page, '请同意并阅读《用户服务协议》')
  await topPage(page).getByRole('checkbox').check()
  await button(page, '确认并授权').click()
  await expectHint(page, '实名认证成功')
  await expectPage(page, 'pages/member/real_name')

  await topPage(page).getByText('已认证').click()
  await expect(topPage(page).getByText('陈*')).toBeVisible()
  await button(page, '变更实名信息').click()
  await expect(topPage(page).getByText('当前实名信息（陈*，证件尾号***X）')).toBeVisible()
  await fieldByPlaceholder(page, '请输入姓名').fill('陈小雨')
  // This number is refused for the name. Only the number is then replaced, so the name and the
  // accepted agreement must survive the failed attempt.
  await fieldByPlaceholder(page, '请输入身份证号').fill('110')
  await topPage(page).getByRole('checkbox').check()
  await button(page, '同意协议并认证').click()
  await expectHint(page, '姓名与身份证号不匹配')
  await fieldByPlaceholder(page, '请输入身份证号').fill('110101199003071239')
  await button(page, '同意协议并认证').click()
  await expectPage(page, 'pages/member/real_name_verify')
  // A name of three characters keeps its first and last one, while the two-character name above
  // kept only the first.
  await expect(topPage(page).getByText('陈*雨')).toBeVisible()
  // Chinese characters are percent-encoded in addresses, so the paths are decoded before the
  // search; the name could never match otherwise. Neither the name nor the start of the number may
  // appear in a request path or, below, in the page's address.
  expect(JSON.stringify((await receivedRequests(request, '/')).map(({ path }) => decodeURIComponent(path)))).not.toMatch(/陈|11010119/)
  expect(decodeURIComponent(page.url())).not.toMatch(/陈|11010119/)
})

test('feedback is sent with its pictures and appears in the customer service chat', async ({ browser, request }) => {
  const page = await openApp(browser, await createPerson(request, '林夏'), '/#/pages/index/center')
  await button(page, '意见反馈').click()
  await button(page, '提交反馈').click()
  await expectHint(page, '请输入反馈内容')
  await topPage(page).getByRole('radio', { name: '使用问题' }).click()
  await fieldByPlaceholder(page, '请输入内容').fill('<b>找不到</b>群公告')
  // The wait for the file chooser has to start before the click, or the event could be missed.
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), button(page, '添加图片').click()])
  await chooser.setFiles(Array.from({ length: 4 }, () => 'docs/mivora.webp'))
  await expect(topPage(page).getByRole('button', { name: /查看图片/ })).toHaveCount(4)
  // Four pictures are the limit, at which the button for adding more disappears.
  await expect(button(page, '添加图片')).toHaveCount(0)

  await request.post('/dev/fault', { data: { path: '/userIdea/initiateIdea', mode: 'refuse', code: 500, message: '请稍后再试' } })
  await button(page, '提交反馈').click()
  await expectHint(page, '请稍后再试')
  await button(page, '提交反馈').click()
  await expectHint(page, '意见反馈发送成功')
  await expectPage(page, 'pages/index/center')
  // Two attempts were made but only four uploads arrived, so the second attempt reused the
  // pictures already uploaded.
  expect(await receivedRequests(request, '/inner/file/upload/idea')).toHaveLength(4)

  await button(page, '意见反馈').click()
  await button(page, '反馈历史').click()
  const entries = topPage(page).locator('ol > li')
  await expect(entries).toHaveCount(2)
  // The tags typed by the user must appear as plain text, not as bold type.
  await expect(entries.first()).toContainText('<b>找不到</b>群公告')
  await expect(entries.first()).toContainText('我使用问题')
  await expect(entries.first().getByRole('button', { name: /查看图片/ })).toHaveCount(4)
  await expect(entries.last()).toContainText('客服小助手')
})

test('the QR code of a web address can be saved as a picture', async ({ browser, request }) => {
  const page = await openApp(browser, await createPerson(request, '林夏'), '/#/pages/follow_us/index')
  await button(page, '官方博客').click()
  await expect(topPage(page).getByText('关注官方博客了解最新资讯')).toBeVisible()
  const [download] = await Promise.all([page.waitForEvent('download'), button(page, '保存二维码').click()])
  expect(download.suggestedFilename()).toMatch(/^\d+\.png$/)
  await expectHint(page, '已保存到相册')
})

test('signed-out users can read every agreement, and none contains placeholders', async ({ page }) => {
  await page.goto('/#/pages/auth/index')
  await button(page, '《隐私政策》').click()
  await expect(topPage(page).getByRole('heading', { name: 'Mivora App 隐私政策' })).toBeVisible()
  for (const type of ['privacy', 'userAgreement', 'liveTopUp', 'trainTicketService', 'hotelReservation', 'liveStreamersCodeOfConduct', 'liveStreamersJoinIn']) {
    // The type is repeated before the # because a change after it alone doesn't load the document
    // again. This way each agreement starts from a fresh page.
    await page.goto(`/?type=${type}#/pages/member/agreement?type=${type}`)
    const text = topPage(page).locator('article')
    await expect(text).toContainText('隐私政策')
    // Braces, asterisks, hashes or "undefined" would be left over from a template that wasn't
    // filled in or formatted. The second argument of expect names the agreement in a failure
    // message.
    expect(await text.textContent(), type).not.toMatch(/[{}*#]|undefined/)
  }
  await page.goto('/?type=EDI#/pages/member/agreement?type=EDI')
  await expect(topPage(page).getByRole('img', { name: /许可/ })).toHaveCount(2)
})

test('the human check accepts only the right answer', async ({ browser, request }) => {
  const page = await openApp(browser, await devRequest<Person>(request, 'signIn', { userId: 1 }), '/#/pages/welfare/kvt_check')
  await expect(topPage(page).getByText('7 × 2 = ?')).toBeVisible()
  await fieldByPlaceholder(page, '请输入答案').fill('15')
  await button(page, '提交').click()
  await expectHint(page, '答案错误，请重新输入')
  // fill replaces the wrong answer instead of adding to it, so the field holds 14, the product of
  // 7 and 2.
  await fieldByPlaceholder(page, '请输入答案').fill('14')
  await button(page, '提交').click()
  await expectPage(page, 'pages/index/index')
})
