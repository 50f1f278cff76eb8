import type { APIRequestContext, Browser, Page } from '@playwright/test'
import type { Person } from './people'
import { appOf, ask, button, dev, field, follow, hint, newPerson, onTop, tab } from './people'
import { expect, test } from './test'

const book = (page: Page) => page.getByRole('tab', { name: '通讯录' })
const numberOf = ({ user }: Person) => user.telephone.slice(-11)

async function search(page: Page, number: string) {
  const wanted = field(page, '查找手机号')
  await wanted.fill(number)
  await wanted.press('Enter')
}

async function twoStrangers(request: APIRequestContext, browser: Browser) {
  const [anna, bo] = [await newPerson(request, '安娜'), await newPerson(request, '博文')]
  const [hers, his] = await Promise.all([appOf(browser, anna, '/#/pages/search/addfriend'), appOf(browser, bo)])
  return { anna, bo, hers, his }
}

test('a stranger is found by number, asked with a greeting, accepted with a remark, and written to', async ({ browser, request }) => {
  const { bo, hers, his } = await twoStrangers(request, browser)
  await expect(his.getByText('空无一人，快找个人聊聊吧~').first()).toBeVisible({ timeout: 30_000 })
  await search(hers, numberOf(bo))
  await button(hers, '去添加').click()
  const greeting = field(hers, '请输入朋友申请理由')
  await expect(greeting).toHaveValue('我是安娜')
  await greeting.fill('读书会的 安娜 & #1{微笑}')
  await button(hers, '申请添加对方为朋友').click()
  await hint(hers, '发送朋友请求成功')
  await expect(onTop(hers).getByText('等待验证')).toBeVisible()

  await expect(tab(his, '聊天')).toContainText('1')
  await expect(book(his)).toContainText('1')
  await book(his).click()
  await his.getByRole('button', { name: '新的朋友' }).click()
  await expect(onTop(his).getByRole('listitem')).toContainText('读书会的 安娜 & #1')
  await expect(onTop(his).getByAltText('{微笑}')).toBeVisible()
  await button(his, '接受安娜').click()
  await field(his, '请输入备注').fill('小安')
  await button(his, '保存').click()
  await expect(onTop(his).getByText('已同意')).toBeVisible()

  await onTop(his).getByRole('button', { name: '安娜' }).click()
  await expect(onTop(his).getByRole('heading', { name: '小安' })).toBeVisible()
  await expect(onTop(his).getByRole('article')).toHaveText([/你已添加了安娜，现在可以开始聊天了。/, /我通过了你的朋友验证请求，现在我们可以开始聊天了/])
  await his.getByRole('textbox', { name: '消息' }).click()
  await his.keyboard.insertText('你好呀')
  await button(his, '发送').click()

  await button(hers, '发消息').click()
  await expect(onTop(hers).getByRole('article')).toHaveText([/我通过了你的朋友验证请求，现在我们可以开始聊天了/, /你好呀/])
  await button(his, '返回').click()
  await button(his, '返回').click()
  await expect(tab(his, '聊天')).toHaveText('聊天')
  await expect(his.getByRole('tabpanel', { name: '通讯录' })).toContainText('小安')
})

test('a search says what is wrong, and finds oneself without a way to ask', async ({ browser, request }) => {
  const { anna, hers: page } = await twoStrangers(request, browser)
  await search(page, '')
  await hint(page, '请输入要查找手机号')
  await search(page, '1380013')
  await hint(page, '手机号格式不对')
  await search(page, '19900000000')
  await hint(page, '用户不存在')
  await page.context().setOffline(true)
  await search(page, numberOf(anna))
  await hint(page, '网络连接失败，请稍后重试')
  await page.context().setOffline(false)
  await search(page, `+86${numberOf(anna)}`)
  await expect(onTop(page).getByText(`Mivora号：${anna.user.id}`)).toBeVisible()
  await expect(button(page, '去添加')).toHaveCount(0)
  await expect(button(page, '资料设置')).toHaveCount(0)
})

test('a refusal waits until the server has taken it, and whoever was blocked reads why nothing was sent', async ({ browser, request }) => {
  const { anna, bo, hers, his } = await twoStrangers(request, browser)
  await ask(request, anna, 'POST', '/friend/apply/0', { id: bo.user.id, message: '我是安娜' })
  await expect(book(his)).toContainText('1', { timeout: 30_000 })
  await his.goto('/#/pages/friend/news')
  await dev(request, 'fault', { path: '/friend/refuse', mode: 'refuse', message: '请稍后再试' })
  await button(his, '拒绝安娜').click()
  const dialog = his.getByRole('alertdialog')
  await expect(dialog).toContainText('确认拒绝安娜的朋友申请吗?')
  await dialog.getByRole('button', { name: '拒绝' }).click()
  await hint(his, '请稍后再试')
  await expect(button(his, '接受安娜')).toHaveCount(1)
  await dialog.getByRole('button', { name: '拒绝' }).click()
  await hint(his, '已拒绝安娜的朋友申请')
  await expect(onTop(his).getByText('已拒绝', { exact: true })).toBeVisible()

  await ask(request, bo, 'DELETE', `/friend/blacklist/${anna.user.id}`)
  await hers.goto(`/#/pages/friend/apply?uid=${bo.user.id}`)
  const greeting = field(hers, '请输入朋友申请理由')
  await greeting.fill('再试一次')
  await button(hers, '申请添加对方为朋友').click()
  await hint(hers, '您已被对方拉黑')
  await expect(greeting).toHaveValue('再试一次')
  await expect(button(hers, '申请添加对方为朋友')).toBeEnabled()
})

test('an accepted friend is there, also when nothing more can be learnt about them', async ({ browser, request }) => {
  const { anna, bo, his } = await twoStrangers(request, browser)
  await ask(request, anna, 'POST', '/friend/apply/0', { id: bo.user.id, message: '我是安娜' })
  await expect(book(his)).toContainText('1', { timeout: 30_000 })
  await dev(request, 'fault', { path: `/user/${anna.user.id}`, mode: 'drop', times: 1000 })
  await his.goto('/#/pages/friend/news')
  await follow(button(his, '接受安娜'))
  await button(his, '保存').click()
  await expect(onTop(his).getByText('已同意')).toBeVisible()
  await follow(button(his, '返回'))
  await expect(his.getByRole('tabpanel', { name: '消息' }).getByRole('listitem')).toContainText('安娜')
  await book(his).click()
  await expect(his.getByRole('tabpanel', { name: '通讯录' })).toContainText('安娜')
})
