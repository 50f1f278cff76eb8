/*
 * Plays friend requests between two new people, each with an app of their own, from the search to
 * the first message. Most tests start from the same pair, with Anna on the search page and Bo on
 * the start page. What one of them does must appear in the other's app. Steps that aren't under
 * test go directly to the server, and the development server can be told to fail at chosen
 * addresses.
 */
import type { APIRequestContext, Browser, Page } from '@playwright/test'
import type { Person } from './people'
import { button, createPerson, devRequest, expectHint, fieldByPlaceholder, openApp, requestAs, tabButton, tapAndPause, topPage } from './people'
import { expect, test } from './test'

const contactsTab = (page: Page) => page.getByRole('tab', { name: '通讯录' })
/**
 * Keeps the last eleven characters, the number without a country code. The search test puts `+86`
 * in front again to check that both forms are found.
 */
const phoneNumberOf = ({ user }: Person) => user.telephone.slice(-11)

async function search(page: Page, number: string) {
  const wanted = fieldByPlaceholder(page, '查找手机号')
  await wanted.fill(number)
  await wanted.press('Enter')
}

async function openTwoStrangers(request: APIRequestContext, browser: Browser) {
  const [anna, bo] = [await createPerson(request, '安娜'), await createPerson(request, '博文')]
  // The apps open side by side, but only after both people exist, since each app is opened as one
  // of them.
  const [hers, his] = await Promise.all([openApp(browser, anna, '/#/pages/search/addfriend'), openApp(browser, bo)])
  return { anna, bo, hers, his }
}

test('a stranger is found by phone number, gets a friend request, is accepted with a remark, and receives a message', async ({ browser, request }) => {
  const { bo, hers, his } = await openTwoStrangers(request, browser)
  // Bo's app must have finished loading his empty list before Anna sends anything, so that the
  // request reaches an app that is already running.
  await expect(his.getByText('空无一人，快找个人聊聊吧~').first()).toBeVisible({ timeout: 30_000 })
  await search(hers, phoneNumberOf(bo))
  await button(hers, '去添加').click()
  const greeting = fieldByPlaceholder(hers, '请输入朋友申请理由')
  await expect(greeting).toHaveValue('我是安娜')
  // `&` and `#` would cut the text short if it were put into an address unencoded, and `{微笑}` has
  // to turn into a picture, which Bo's page shows with that alternative text.
  await greeting.fill('读书会的 安娜 & #1{微笑}')
  await button(hers, '申请添加对方为朋友').click()
  await expectHint(hers, '发送朋友请求成功')
  await expect(topPage(hers).getByText('等待验证')).toBeVisible()

  await expect(tabButton(his, '聊天')).toContainText('1')
  await expect(contactsTab(his)).toContainText('1')
  await contactsTab(his).click()
  await his.getByRole('button', { name: '新的朋友' }).click()
  await expect(topPage(his).getByRole('listitem')).toContainText('读书会的 安娜 & #1')
  await expect(topPage(his).getByAltText('{微笑}')).toBeVisible()
  await button(his, '接受安娜').click()
  await fieldByPlaceholder(his, '请输入备注').fill('小安')
  await button(his, '保存').click()
  await expect(topPage(his).getByText('已同意')).toBeVisible()

  await topPage(his).getByRole('button', { name: '安娜' }).click()
  await expect(topPage(his).getByRole('heading', { name: '小安' })).toBeVisible()
  // The heading uses the remark, the notice the person's own name. A list of patterns also fixes
  // the number and order of the messages.
  await expect(topPage(his).getByRole('article')).toHaveText([/你已添加了安娜，现在可以开始聊天了。/, /我通过了你的朋友验证请求，现在我们可以开始聊天了/])
  await his.getByRole('textbox', { name: '消息' }).click()
  await his.keyboard.insertText('你好呀')
  await button(his, '发送').click()

  await button(hers, '发消息').click()
  await expect(topPage(hers).getByRole('article')).toHaveText([/我通过了你的朋友验证请求，现在我们可以开始聊天了/, /你好呀/])
  await button(his, '返回').click()
  await button(his, '返回').click()
  // The whole text is compared, so a number left on the tab after reading would fail.
  await expect(tabButton(his, '聊天')).toHaveText('聊天')
  await expect(his.getByRole('tabpanel', { name: '通讯录' })).toContainText('小安')
})

test('the search explains invalid input, and the user\'s own result has no request button', async ({ browser, request }) => {
  const { anna, hers: page } = await openTwoStrangers(request, browser)
  await search(page, '')
  await expectHint(page, '请输入要查找手机号')
  await search(page, '1380013')
  await expectHint(page, '手机号格式不对')
  await search(page, '19900000000')
  await expectHint(page, '用户不存在')
  await page.context().setOffline(true)
  await search(page, phoneNumberOf(anna))
  await expectHint(page, '网络连接失败，请稍后重试')
  await page.context().setOffline(false)
  await search(page, `+86${phoneNumberOf(anna)}`)
  await expect(topPage(page).getByText(`Mivora号：${anna.user.id}`)).toBeVisible()
  // Comes after the check for the result, because before it arrives there is no button either and
  // the count of zero would prove nothing.
  await expect(button(page, '去添加')).toHaveCount(0)
  await expect(button(page, '资料设置')).toHaveCount(0)
})

test('refusing a request waits for the server, and a blocked person is told why the request wasn\'t sent', async ({ browser, request }) => {
  const { anna, bo, hers, his } = await openTwoStrangers(request, browser)
  await requestAs(request, anna, 'POST', '/friend/apply/0', { id: bo.user.id, message: '我是安娜' })
  await expect(contactsTab(his)).toContainText('1', { timeout: 30_000 })
  await his.goto('/#/pages/friend/news')
  // The fault applies to one request: the first refusal fails, and the second, from the dialog
  // that stayed open, succeeds.
  await devRequest(request, 'fault', { path: '/friend/refuse', mode: 'refuse', message: '请稍后再试' })
  await button(his, '拒绝安娜').click()
  const dialog = his.getByRole('alertdialog')
  await expect(dialog).toContainText('确认拒绝安娜的朋友申请吗?')
  await dialog.getByRole('button', { name: '拒绝' }).click()
  await expectHint(his, '请稍后再试')
  await expect(button(his, '接受安娜')).toHaveCount(1)
  await dialog.getByRole('button', { name: '拒绝' }).click()
  await expectHint(his, '已拒绝安娜的朋友申请')
  // Without `exact`, the hint 已拒绝安娜的朋友申请 could match as well, since it begins with the same words.
  await expect(topPage(his).getByText('已拒绝', { exact: true })).toBeVisible()

  // Although the method is `DELETE`, this puts Anna on Bo's blacklist, as the answer to her next
  // request shows.
  await requestAs(request, bo, 'DELETE', `/friend/blacklist/${anna.user.id}`)
  await hers.goto(`/#/pages/friend/apply?uid=${bo.user.id}`)
  const greeting = fieldByPlaceholder(hers, '请输入朋友申请理由')
  await greeting.fill('再试一次')
  await button(hers, '申请添加对方为朋友').click()
  await expectHint(hers, '您已被对方拉黑')
  await expect(greeting).toHaveValue('再试一次')
  await expect(button(hers, '申请添加对方为朋友')).toBeEnabled()
})

test('a new friend is listed even if their details can\'t be loaded', async ({ browser, request }) => {
  const { anna, bo, his } = await openTwoStrangers(request, browser)
  await requestAs(request, anna, 'POST', '/friend/apply/0', { id: bo.user.id, message: '我是安娜' })
  await expect(contactsTab(his)).toContainText('1', { timeout: 30_000 })
  // So many failures outlast repeated attempts, so the name in both lists below can't come from
  // this address. The fault is set only after the request has arrived.
  await devRequest(request, 'fault', { path: `/user/${anna.user.id}`, mode: 'drop', times: 1000 })
  await his.goto('/#/pages/friend/news')
  await tapAndPause(button(his, '接受安娜'))
  await button(his, '保存').click()
  await expect(topPage(his).getByText('已同意')).toBeVisible()
  await tapAndPause(button(his, '返回'))
  await expect(his.getByRole('tabpanel', { name: '消息' }).getByRole('listitem')).toContainText('安娜')
  await contactsTab(his).click()
  await expect(his.getByRole('tabpanel', { name: '通讯录' })).toContainText('安娜')
})
