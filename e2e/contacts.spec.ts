import type { APIRequestContext, Browser, Page } from '@playwright/test'
import type { Person } from './people'
import { chatWith, message, say } from './chats'
import { appOf, ask, button, dev, follow, hint, newFriends, onPage, onTop, open, requestsTo } from './people'
import { expect, test } from './test'

const chats = (page: Page) => page.getByRole('tabpanel', { name: '消息' }).getByRole('listitem')
const setting = (page: Page, name: string) => onTop(page).getByRole('switch', { name })
const settingsOf = ({ user }: Person) => `/#/pages/member/user_data_setting?id=${user.id}&isFri=true`
const agree = (page: Page, name: string) => page.getByRole('alertdialog').getByRole('button', { name, exact: true }).click()

async function annaAndBo(request: APIRequestContext, browser: Browser) {
  const [anna, bo, chen] = await newFriends(request, '安娜', '博文', '陈晨')
  return { anna, bo, chen, hers: await appOf(browser, anna, settingsOf(bo)) }
}

test('a switch moves with the server\'s yes, and not without it', async ({ browser, request }) => {
  const { anna, bo, chen, hers } = await annaAndBo(request, browser)
  const muted = setting(hers, '消息免打扰')
  await dev(request, 'fault', { path: '/notification/silent', mode: 'refuse', message: '请稍后再试' })
  await muted.click()
  await hint(hers, '请稍后再试')
  await expect(muted).not.toBeChecked()
  await muted.click()
  await expect(muted).toBeChecked()
  const { silentNotificationList } = await ask(request, anna, 'GET', '/account/data')
  expect(silentNotificationList).toEqual([{ targetId: bo.user.id, type: 1 }])

  // A chat that hasn't begun can be pinned too.
  await setting(hers, '置顶聊天').click()
  await expect(setting(hers, '置顶聊天')).toBeChecked()
  await ask(request, chen, 'POST', '/message', { uid: anna.user.id, content: '在吗', format: 0 })
  await hers.goto('/')
  await expect(chats(hers)).toContainText(['博文', '陈晨'])

  await hers.goto(settingsOf(bo))
  await expect(muted).toBeChecked()
  await follow(button(hers, '朋友权限'))
  await setting(hers, '不看TA的动态').click()
  await expect(setting(hers, '不看TA的动态')).toBeChecked()
  await expect(setting(hers, '不让TA看我的动态')).not.toBeChecked()
  expect(await ask(request, anna, 'GET', `/moment/rule/${bo.user.id}`)).toMatchObject([{ targetId: bo.user.id, type: 1 }])
})

test('who is blocked can\'t write, and stands under the right letter until the block ends', async ({ browser, request }) => {
  const { anna, bo, hers } = await annaAndBo(request, browser)
  const his = await appOf(browser, bo, chatWith(anna))
  const blocked = setting(hers, '加入黑名单')
  await blocked.click()
  await expect(hers.getByRole('alertdialog')).toContainText('加入黑名单，你将不再收到对方的消息，并且你们相互看不到对方动态的更新?')
  await agree(hers, '取消')
  await expect(blocked).not.toBeChecked()
  await blocked.click()
  await agree(hers, '确定')
  await expect(blocked).toBeChecked()
  await say(his, '在吗')
  await expect(message(his, '在吗')).toContainText('消息已发出，但被对方拒收了。')
  await message(his, '在吗').getByRole('button', { name: '重新发送' }).click()
  await hint(his, '您已被对方拉黑')

  await hers.goto('/#/pages/member/blacklist')
  await expect(onTop(hers).getByRole('region', { name: 'B' })).toContainText('博文')
  await follow(button(hers, '博文'))
  await follow(button(hers, '资料设置'))
  await expect(blocked).toBeChecked()
  await blocked.click()
  await expect(blocked).not.toBeChecked()
  await follow(button(hers, '返回'))
  await follow(button(hers, '返回'))
  await expect(onTop(hers).getByText('暂无数据~')).toBeVisible()
  await say(his, '又见面了')
  await hers.goto(chatWith(bo))
  await expect(message(hers, '又见面了')).toBeVisible()
})

test('a history is cleared and a friend deleted only with a yes, and what was said goes after the server\'s', async ({ browser, request }) => {
  const { anna, bo, hers } = await annaAndBo(request, browser)
  const write = (content: string) => ask(request, bo, 'POST', '/message', { uid: anna.user.id, content, format: 0 })
  const unread = () => hers.getByRole('navigation', { name: '主导航' }).getByRole('button', { name: '聊天' })
  await write('周末见')
  await button(hers, '清空聊天记录').click()
  await expect(hers.getByRole('alertdialog')).toContainText('确定清空和博文的聊天记录吗?')
  await agree(hers, '清空')
  await hint(hers, '已清空和博文的聊天记录')
  await onPage(hers, 'pages/index/index')
  await expect(chats(hers)).toContainText('博文')
  await expect(chats(hers)).not.toContainText('周末见')
  await expect(unread()).toHaveText('聊天')

  await write('还在吗')
  await expect(chats(hers)).toContainText('还在吗')
  await hers.goto(settingsOf(bo))
  await dev(request, 'fault', { path: `/friend/${bo.user.id}`, mode: 'drop' })
  await button(hers, '删除联系人').click()
  await agree(hers, '删除')
  await hint(hers, '网络连接失败，请稍后重试')
  await expect(hers.getByRole('alertdialog')).toContainText('聊天记录也会一并删除')
  await agree(hers, '取消')
  await hers.goto('/')
  await expect(chats(hers)).toContainText('还在吗')

  await hers.goto(settingsOf(bo))
  await button(hers, '删除联系人').click()
  await agree(hers, '删除')
  await hint(hers, '已删除博文')
  await expect(chats(hers)).toHaveCount(0)
  expect((await requestsTo(request, `/friend/${bo.user.id}`)).filter(({ method }) => method === 'DELETE')).toHaveLength(2)
  await hers.getByRole('tab', { name: '通讯录' }).click()
  await expect(hers.getByRole('tabpanel', { name: '通讯录' })).not.toContainText('博文')
})

test('remarks, mutes, blocks and groups of another device are there as soon as the app looks again', async ({ browser, request }) => {
  const [anna, bo, chen] = await newFriends(request, '安娜', '博文', '陈晨')
  await ask(request, bo, 'POST', '/message', { uid: anna.user.id, content: '在吗', format: 0 })
  const hers = await appOf(browser, anna)
  await expect(chats(hers)).toContainText(['博文'])
  await hers.context().setOffline(true)
  await ask(request, anna, 'POST', '/friend/alias', { uid: bo.user.id, alias: '老板' })
  await ask(request, anna, 'POST', `/notification/silent?targetId=${bo.user.id}&type=1`)
  await ask(request, anna, 'DELETE', `/friend/blacklist/${chen.user.id}`)
  await ask(request, anna, 'POST', '/group', { name: '爬山队', idList: [bo.user.id] })
  await ask(request, anna, 'PATCH', `/user/name?name=${encodeURIComponent('安妮')}`)
  await hers.context().setOffline(false)
  await hers.reload()

  const his = chats(hers).filter({ hasText: '在吗' })
  await expect(his).toContainText('老板')
  await expect(his.getByRole('img', { name: '免打扰' })).toBeVisible()
  await expect(chats(hers).filter({ hasText: '爬山队' })).toBeVisible()
  await hers.goto(settingsOf(chen))
  await expect(setting(hers, '加入黑名单')).toBeChecked()
  await open(hers, '/pages/member/account')
  await expect(onTop(hers)).toContainText('安妮')
})
