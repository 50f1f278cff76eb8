import type { APIRequestContext, Browser, Page } from '@playwright/test'
import type { Person } from './people'
import { chatAddress, message, sendMessage } from './chats'
import { button, createFriends, devRequest, expectHint, expectPage, openApp, openPage, receivedRequests, requestAs, tapAndPause, topPage } from './people'
import { expect, test } from './test'

const chats = (page: Page) => page.getByRole('tabpanel', { name: '消息' }).getByRole('listitem')
const setting = (page: Page, name: string) => topPage(page).getByRole('switch', { name })
const settingsAddress = ({ user }: Person) => `/#/pages/member/user_data_setting?id=${user.id}&isFri=true`
const confirmDialog = (page: Page, name: string) => page.getByRole('alertdialog').getByRole('button', { name, exact: true }).click()

async function openAnnaAndBo(request: APIRequestContext, browser: Browser) {
  const [anna, bo, chen] = await createFriends(request, '安娜', '博文', '陈晨')
  return { anna, bo, chen, hers: await openApp(browser, anna, settingsAddress(bo)) }
}

test('a switch changes only after the server has agreed', async ({ browser, request }) => {
  const { anna, bo, chen, hers } = await openAnnaAndBo(request, browser)
  const muted = setting(hers, '消息免打扰')
  await devRequest(request, 'fault', { path: '/notification/silent', mode: 'refuse', message: '请稍后再试' })
  await muted.click()
  await expectHint(hers, '请稍后再试')
  await expect(muted).not.toBeChecked()
  await muted.click()
  await expect(muted).toBeChecked()
  const { silentNotificationList } = await requestAs(request, anna, 'GET', '/account/data')
  expect(silentNotificationList).toEqual([{ targetId: bo.user.id, type: 1 }])

  // A chat without messages can also be pinned.
  await setting(hers, '置顶聊天').click()
  await expect(setting(hers, '置顶聊天')).toBeChecked()
  await requestAs(request, chen, 'POST', '/message', { uid: anna.user.id, content: '在吗', format: 0 })
  await hers.goto('/')
  await expect(chats(hers)).toContainText(['博文', '陈晨'])

  await hers.goto(settingsAddress(bo))
  await expect(muted).toBeChecked()
  await tapAndPause(button(hers, '朋友权限'))
  await setting(hers, '不看TA的动态').click()
  await expect(setting(hers, '不看TA的动态')).toBeChecked()
  await expect(setting(hers, '不让TA看我的动态')).not.toBeChecked()
  expect(await requestAs(request, anna, 'GET', `/moment/rule/${bo.user.id}`)).toMatchObject([{ targetId: bo.user.id, type: 1 }])
})

test('a blocked person can\'t send messages, and is listed under the right letter after unblocking', async ({ browser, request }) => {
  const { anna, bo, hers } = await openAnnaAndBo(request, browser)
  const his = await openApp(browser, bo, chatAddress(anna))
  const blocked = setting(hers, '加入黑名单')
  await blocked.click()
  await expect(hers.getByRole('alertdialog')).toContainText('加入黑名单，你将不再收到对方的消息，并且你们相互看不到对方动态的更新?')
  await confirmDialog(hers, '取消')
  await expect(blocked).not.toBeChecked()
  await blocked.click()
  await confirmDialog(hers, '确定')
  await expect(blocked).toBeChecked()
  await sendMessage(his, '在吗')
  await expect(message(his, '在吗')).toContainText('消息已发出，但被对方拒收了。')
  await message(his, '在吗').getByRole('button', { name: '重新发送' }).click()
  await expectHint(his, '您已被对方拉黑')

  await hers.goto('/#/pages/member/blacklist')
  await expect(topPage(hers).getByRole('region', { name: 'B' })).toContainText('博文')
  await tapAndPause(button(hers, '博文'))
  await tapAndPause(button(hers, '资料设置'))
  await expect(blocked).toBeChecked()
  await blocked.click()
  await expect(blocked).not.toBeChecked()
  await tapAndPause(button(hers, '返回'))
  await tapAndPause(button(hers, '返回'))
  await expect(topPage(hers).getByText('暂无数据~')).toBeVisible()
  await sendMessage(his, '又见面了')
  await hers.goto(chatAddress(bo))
  await expect(message(hers, '又见面了')).toBeVisible()
})

test('clearing the history and deleting a friend require a confirmation, and delete messages only after the server has agreed', async ({ browser, request }) => {
  const { anna, bo, hers } = await openAnnaAndBo(request, browser)
  const write = (content: string) => requestAs(request, bo, 'POST', '/message', { uid: anna.user.id, content, format: 0 })
  const unread = () => hers.getByRole('navigation', { name: '主导航' }).getByRole('button', { name: '聊天' })
  await write('周末见')
  await button(hers, '清空聊天记录').click()
  await expect(hers.getByRole('alertdialog')).toContainText('确定清空和博文的聊天记录吗?')
  await confirmDialog(hers, '清空')
  await expectHint(hers, '已清空和博文的聊天记录')
  await expectPage(hers, 'pages/index/index')
  await expect(chats(hers)).toContainText('博文')
  await expect(chats(hers)).not.toContainText('周末见')
  await expect(unread()).toHaveText('聊天')

  await write('还在吗')
  await expect(chats(hers)).toContainText('还在吗')
  await hers.goto(settingsAddress(bo))
  await devRequest(request, 'fault', { path: `/friend/${bo.user.id}`, mode: 'drop' })
  await button(hers, '删除联系人').click()
  await confirmDialog(hers, '删除')
  await expectHint(hers, '网络连接失败，请稍后重试')
  await expect(hers.getByRole('alertdialog')).toContainText('聊天记录也会一并删除')
  await confirmDialog(hers, '取消')
  await hers.goto('/')
  await expect(chats(hers)).toContainText('还在吗')

  await hers.goto(settingsAddress(bo))
  await button(hers, '删除联系人').click()
  await confirmDialog(hers, '删除')
  await expectHint(hers, '已删除博文')
  await expect(chats(hers)).toHaveCount(0)
  expect((await receivedRequests(request, `/friend/${bo.user.id}`)).filter(({ method }) => method === 'DELETE')).toHaveLength(2)
  await hers.getByRole('tab', { name: '通讯录' }).click()
  await expect(hers.getByRole('tabpanel', { name: '通讯录' })).not.toContainText('博文')
})

test('changes to remarks, muted chats, blocks and groups on another device appear when the app returns to the foreground', async ({ browser, request }) => {
  const [anna, bo, chen] = await createFriends(request, '安娜', '博文', '陈晨')
  await requestAs(request, bo, 'POST', '/message', { uid: anna.user.id, content: '在吗', format: 0 })
  const hers = await openApp(browser, anna)
  await expect(chats(hers)).toContainText(['博文'])
  await hers.context().setOffline(true)
  await requestAs(request, anna, 'POST', '/friend/alias', { uid: bo.user.id, alias: '老板' })
  await requestAs(request, anna, 'POST', `/notification/silent?targetId=${bo.user.id}&type=1`)
  await requestAs(request, anna, 'DELETE', `/friend/blacklist/${chen.user.id}`)
  await requestAs(request, anna, 'POST', '/group', { name: '爬山队', idList: [bo.user.id] })
  await requestAs(request, anna, 'PATCH', `/user/name?name=${encodeURIComponent('安妮')}`)
  await hers.context().setOffline(false)
  await hers.reload()

  const his = chats(hers).filter({ hasText: '在吗' })
  await expect(his).toContainText('老板')
  await expect(his.getByRole('img', { name: '免打扰' })).toBeVisible()
  await expect(chats(hers).filter({ hasText: '爬山队' })).toBeVisible()
  await hers.goto(settingsAddress(chen))
  await expect(setting(hers, '加入黑名单')).toBeChecked()
  await openPage(hers, '/pages/member/account')
  await expect(topPage(hers)).toContainText('安妮')
})
