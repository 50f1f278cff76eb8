import type { Browser, Page } from '@playwright/test'
import { appOf, atRest, button, dev, field, follow, hint, newFriends, newPerson, onPage, onTop, panel, requestsTo } from './people'
import { codeFor } from './puzzle'
import { expect, test } from './test'

const PASSWORD = 'abcd1234'

const chatTab = (page: Page) => onPage(page, 'pages/index/index')

async function signIn(page: Page, account: string, password: string) {
  if (!page.url().includes('/pages/auth/index'))
    await page.goto('/#/pages/auth/index')
  await field(page, '请输入用户名/手机号').fill(account)
  await field(page, '请输入登录密码').fill(password)
  await onTop(page).getByRole('checkbox').check()
  await button(page, '登录').click()
}

/** Digits on the app's own keypad */
async function press(page: Page, digits: string) {
  for (const digit of digits)
    await button(page, digit).click()
}

async function newBrowser(browser: Browser): Promise<Page> {
  return (await browser.newContext()).newPage()
}

test('somebody registers with a picture and signs in', async ({ page, request }) => {
  await page.goto('/#/pages/auth/register')
  await field(page, '请输入昵称').fill('小满')
  await field(page, '请输入手机号').fill('13800138000')
  await field(page, '请输入登录密码').fill('abcdefgh')
  const code = await codeFor(page, request, () => button(page, '获取验证码').click())
  await expect(onTop(page).getByRole('timer')).toHaveText(/^(60|5\d)s$/)
  await field(page, '请输入验证码').fill(code)
  await button(page, '注册').click()
  await expect(page.getByRole('status').filter({ hasText: '密码需使用字母加数字组合' })).toBeVisible()
  await field(page, '请输入登录密码').fill(PASSWORD)
  await button(page, '注册').click()
  await hint(page, '请勾选用户协议')
  expect(await requestsTo(request, '/user/register')).toEqual([])

  const chooser = page.waitForEvent('filechooser')
  await button(page, '选择头像').click()
  await (await chooser).setFiles({ name: 'me.png', mimeType: 'image/png', buffer: await page.screenshot() })
  await page.getByRole('button', { name: '完成' }).click()
  await onTop(page).getByRole('checkbox').check()
  await button(page, '注册').click()
  await hint(page, '注册成功,请登录')
  await onPage(page, 'pages/auth/index')

  await expect(field(page, '请输入用户名/手机号')).toHaveValue('13800138000')
  await field(page, '请输入登录密码').fill(PASSWORD)
  const preview = onTop(page).getByAltText('头像')
  await expect(preview).toHaveAttribute('src', /\/file\/user-icon\/\d+$/)
  const picture = await request.get((await preview.getAttribute('src'))!)
  expect(picture.headers()['content-type']).toMatch(/png|jpeg/)
  await onTop(page).getByRole('checkbox').check()
  await button(page, '登录').click()
  await chatTab(page)
})

test('a browser that the account does not know needs a code, and the first one has to leave', async ({ page, browser, request }) => {
  await signIn(page, '13800000001', PASSWORD)
  await chatTab(page)

  const other = await newBrowser(browser)
  await signIn(other, '13800000001', PASSWORD)
  await expect(other.getByText('非常用设备登录，请输入验证码验证')).toBeVisible()
  // The puzzle opens by itself.
  const code = await codeFor(other, request, async () => {})
  await expect(onTop(other).getByRole('timer')).toHaveText(/s后重新获取验证码$/)
  const wrong = code === '000000' ? '111111' : '000000'
  await press(other, wrong)
  await hint(other, '验证码错误')
  await expect(onTop(other).getByRole('group', { name: '验证码，已输入0位' })).toHaveText('')
  await press(other, code)
  await chatTab(other)

  await expect(page.getByRole('alertdialog', { name: '登录提示' })).toBeVisible()
  await page.getByRole('button', { name: '确定' }).click()
  await onPage(page, 'pages/auth/login_arr')
  await page.reload()
  await expect(button(page, '登录')).toBeVisible()
})

test('whoever signs in by name on a new device gets the code on the number that the account has', async ({ page, browser, request }) => {
  await signIn(page, '孙浩然', PASSWORD)
  await chatTab(page)
  const other = await newBrowser(browser)
  await signIn(other, '孙浩然', PASSWORD)
  await expect(other.getByText('验证码已发送到+86138****0009')).toBeVisible()
  await press(other, await codeFor(other, request, async () => {}))
  await chatTab(other)
})

test('after a reset only the new password opens the account', async ({ page, request }) => {
  // Whoever opens it by its address has the start below.
  await page.goto('/#/pages/auth/forgot_password')
  for (const name of ['返回', '登录', '忘记密码？'])
    await button(page, name).click()
  await field(page, '请输入手机号').fill('13800000003')
  await field(page, '请输入新密码').fill('new12345')
  const code = await codeFor(page, request, () => button(page, '获取验证码').click())
  await field(page, '请输入验证码').fill(code)
  await button(page, '重置密码').click()
  await hint(page, '重置密码成功,请登录')
  await onPage(page, 'pages/auth/index')

  await signIn(page, '13800000003', PASSWORD)
  await hint(page, '账号或密码错误')
  await field(page, '请输入登录密码').fill('new12345')
  await button(page, '登录').click()
  await chatTab(page)
})

test('a Quorvel number that is new here sets a password, which then works on its own', async ({ page, browser, request }) => {
  await page.goto('/#/pages/auth/kvt_login')
  await field(page, '请输入手机号').fill('13900000001')
  const code = await codeFor(page, request, () => button(page, '获取验证码').click())
  await field(page, '请输入验证码').fill(code)
  await button(page, '登录').click()
  await expect(page.getByText('请设置Mivora登录密码')).toBeVisible()
  await field(page, '请输入密码').fill(PASSWORD)
  await field(page, '请再一次输入密码').fill('abcd1235')
  await button(page, '设置').click()
  await expect(page.getByText('俩次密码不一致')).toBeVisible()
  await field(page, '请再一次输入密码').fill(PASSWORD)
  await button(page, '设置').click()
  await hint(page, '设置成功')
  await chatTab(page)

  const other = await newBrowser(browser)
  await signIn(other, '13900000001', PASSWORD)
  await expect(other.getByText('非常用设备登录，请输入验证码验证')).toBeVisible()
})

test('two accounts on one device change places and keep to their own chats', async ({ page, request }) => {
  const friends = [await newPerson(request, '安娜'), await newPerson(request, '博文')]
  const people = [await newPerson(request, '林夏', [friends[0].user.id]), await newPerson(request, '周行', [friends[1].user.id])]
  for (const [at, { user }] of people.entries())
    await dev(request, 'fill', { userId: user.id, friends: 1, chats: 1, messages: at + 1 })
  const chats = onTop(page).getByRole('listitem').filter({ hasText: '条]' })

  await signIn(page, people[0].user.telephone.slice(3), PASSWORD)
  await expect(chats).toHaveText([/安娜/])

  await panel(page, 'open', { url: '/pages/member/change_account' })
  await button(page, '添加账号').click()
  await button(page, '登录其他账号').click()
  await signIn(page, people[1].user.telephone.slice(3), PASSWORD)
  await expect(page.getByText('切换账号中...')).toBeVisible()
  await chatTab(page)
  await expect(chats).toHaveText([/博文/])

  await panel(page, 'open', { url: '/pages/member/change_account' })
  await expect(onTop(page).getByRole('listitem').filter({ hasText: '当前使用' })).toContainText('周行')
  await button(page, '林夏').click()
  await page.getByRole('alertdialog').getByRole('button', { name: '确定' }).click()
  await expect(page.getByText('切换账号中...')).toBeVisible()
  await chatTab(page)
  await expect(chats).toHaveText([/安娜/])
})

test('whoever signs in next finds nothing of the user before', async ({ page, request }) => {
  const [friend, me, next] = [await newPerson(request, '安娜'), await newPerson(request, '林夏'), await newPerson(request, '博文')]
  await request.post('/dev/fill', { data: { userId: me.user.id, friends: 2, chats: 2, messages: 2 } })
  await signIn(page, me.user.telephone.slice(3), PASSWORD)
  await chatTab(page)
  for (const url of ['/pages/member/user_info?uid=1', `/pages/member/user_info?uid=${friend.user.id}`, '/pages/dialog/index?id=1&action=0', '/pages/skin/index']) {
    await panel(page, 'open', { url })
    await onPage(page, url.slice(1).split('?')[0])
    await atRest(page)
  }
  await panel(page, 'open', { url: '/pages/member/setting' })
  await button(page, '退出登录').click()
  await page.getByRole('alertdialog').getByRole('button', { name: '确定' }).click()
  await button(page, '登录').click()
  await signIn(page, next.user.telephone.slice(3), PASSWORD)
  await chatTab(page)

  const known = () => page.evaluate(() => {
    const { __vue_app__: app } = document.querySelector('#app') as unknown as { __vue_app__: { config: { globalProperties: { $pinia: { state: { value: unknown } } } } } }
    return JSON.stringify([app.config.globalProperties.$pinia.state.value, { ...localStorage }])
  })
  await expect.poll(known).toContain('博文')
  for (const trace of ['林夏', me.user.telephone, '安娜', '朋友1'])
    expect(await known()).not.toContain(trace)
})

test('a switch that fails leads back to the account before', async ({ page, request }) => {
  await signIn(page, '13800000005', PASSWORD)
  await chatTab(page)
  // A sign-in that isn't over yet would lead to the chats once more.
  await page.locator('.mask[aria-busy]').waitFor({ state: 'hidden' })
  await page.goto('/#/pages/auth/index?type=changeAccount')
  await dev(request, 'fault', { path: '/account/data', mode: 'refuse', code: 500 })
  await signIn(page, '13800000006', PASSWORD)
  await chatTab(page)
  expect(await page.evaluate(() => JSON.parse(localStorage.getItem('user')!).telephone)).toContain('13800000005')
})

test('another way of signing in and back, and the next code still has to wait', async ({ page, request }) => {
  await page.goto('/#/pages/auth/index')
  await field(page, '请输入用户名/手机号').fill('13800000003')
  await button(page, '短信验证码登录').click()
  await codeFor(page, request, () => button(page, '获取验证码').click())
  await button(page, '密码登录').click()
  await button(page, '短信验证码登录').click()
  await expect(onTop(page).getByRole('timer')).toHaveText(/^(?:60|5\d|4\d)s$/)
  await expect(button(page, '获取验证码')).toHaveCount(0)
})

test('all of a large account is there after the first sign-in, also when the page was reloaded in the middle of it', async ({ page, request }) => {
  const { user } = await newPerson(request, '林夏')
  await dev(request, 'fill', { userId: user.id, friends: 3000, groups: 39, members: 30 })
  await dev(request, 'fill', { userId: user.id, groups: 1, members: 5000 })
  await dev(request, 'fault', { path: '/account/data/second', mode: 'slow', ms: 3000 })
  await signIn(page, user.telephone.slice(3), PASSWORD)
  await expect(page.getByText('初始化本地数据库')).toBeVisible()
  await expect.poll(() => requestsTo(request, '/account/data/second')).toHaveLength(1)
  await page.reload()
  await chatTab(page)
  await expect.poll(() => page.evaluate(id => localStorage.getItem(`${id}_FILLED`), user.id), { timeout: 30_000 }).toBe('true')
  await onTop(page).getByText('通讯录').first().click()
  await expect(onTop(page).getByText('朋友1000', { exact: true })).toBeVisible()
})

test('contacts that never came look like no empty account, and come by themselves', async ({ page, request }) => {
  const [me] = await newFriends(request, '林夏', '安娜')
  await dev(request, 'fill', { userId: me.user.id, groups: 1 })
  await dev(request, 'fault', { path: '/account/data/second', mode: 'slow', ms: 2000 })
  await signIn(page, me.user.telephone.slice(3), PASSWORD)
  await expect.poll(() => requestsTo(request, '/account/data/second')).toHaveLength(1)
  await page.route('**/account/data*', route => route.abort())
  await page.reload()
  await chatTab(page)
  await onTop(page).getByText('通讯录').first().click()
  const book = onTop(page).getByRole('tabpanel', { name: '通讯录' })
  await expect(book.getByText('联系人没有加载出来')).toBeVisible()
  await book.getByRole('button', { name: '重试' }).click()
  await hint(page, '网络连接失败，请稍后重试')
  await expect(book.getByText('联系人没有加载出来')).toBeVisible()
  await follow(book.getByRole('button', { name: '群聊' }))
  await expect(onTop(page).getByText('没有加载出来')).toBeVisible()

  await page.unroute('**/account/data*')
  await expect(onTop(page).getByText('1个群聊')).toBeVisible()
  await follow(button(page, '返回'))
  await expect(book.getByText('安娜')).toBeVisible()
})

test('a sign-in that fails leaves the button free and nothing behind, and so does signing out', async ({ page, request }) => {
  await page.goto('/#/pages/auth/index')
  await expect(field(page, '请输入登录密码')).toBeVisible()
  await page.context().setOffline(true)
  await signIn(page, '13800000004', PASSWORD)
  await hint(page, '网络连接失败，请稍后重试')
  await expect(button(page, '登录')).toBeEnabled()
  expect(await page.evaluate(() => Object.keys(localStorage).filter(key => /token|user/i.test(key)))).toEqual([])

  await page.context().setOffline(false)
  await dev(request, 'fault', { path: '/account/data', mode: 'refuse', code: 500, message: '系统繁忙' })
  await button(page, '登录').click()
  await expect(page.getByText('验证失败，请重新登录。')).toBeVisible()
  await expect(button(page, '登录')).toBeEnabled()
  expect(await page.evaluate(() => [localStorage.getItem('accessToken'), localStorage.getItem('userAll')])).toEqual([null, null])
  await button(page, '登录').click()
  await chatTab(page)

  // Without a connection too; the server hears of it later.
  await panel(page, 'open', { url: '/pages/member/setting' })
  await expect(button(page, '退出登录')).toBeVisible()
  await page.context().setOffline(true)
  await button(page, '退出登录').click()
  await page.getByRole('alertdialog').getByRole('button', { name: '确定' }).click()
  await expect(button(page, '注册')).toBeVisible()
  expect(await page.evaluate(() => [localStorage.getItem('accessToken'), localStorage.getItem('userAll')])).toEqual([null, '[]'])
  await page.context().setOffline(false)
  await expect.poll(() => requestsTo(request, '/user/logout')).toHaveLength(1)
})

test('a banned user is told so and has to leave', async ({ page, request }) => {
  const { user } = await newPerson(request, '林夏')
  await signIn(page, user.telephone.slice(3), PASSWORD)
  await expect(page.getByText('空无一人，快找个人聊聊吧~').first()).toBeVisible()
  await dev(request, 'ban', { userId: user.id })
  const dialog = page.getByRole('alertdialog', { name: '登录提示' })
  await expect(dialog).toContainText('已被系统禁用')
  await dialog.getByRole('button').click()
  await expect(button(page, '登录')).toBeVisible()
})

test('whoever signs out where the database doesn\'t open leaves no account open to the next', async ({ browser, request }) => {
  const page = await appOf(browser, await newPerson(request, '林夏'))
  const known = (tab = page) => tab.evaluate(() => localStorage.getItem('userAll'))
  await expect.poll(() => known()).toContain('林夏')
  const second = await page.context().newPage()
  await second.goto('/')
  const dialog = second.getByRole('alertdialog').filter({ hasText: '另一个页面' })
  await dialog.getByRole('button', { name: '退出登录' }).click()
  await expect(button(second, '注册')).toBeVisible()
  await expect(button(page, '注册')).toBeVisible()
  expect(await known(second)).toBe('[]')
  expect(await requestsTo(request, '/user/logout')).toHaveLength(1)
})
