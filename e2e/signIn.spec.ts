import type { Browser, Page } from '@playwright/test'
import { trackDevices } from './devices'
import { button, createFriends, createPerson, devRequest, expectHint, expectPage, fieldByPlaceholder, openApp, openPage, receivedRequests, simulatePhoneEvent, submitSignInForm, tapAndPause, topPage, waitForAnimations } from './people'
import { solvePuzzleAndGetCode } from './puzzle'
import { expect, test } from './test'

const PASSWORD = 'abcd1234'

const expectChatTab = (page: Page) => expectPage(page, 'pages/index/index')

async function signIn(page: Page, account: string, password: string) {
  if (!page.url().includes('/pages/auth/index'))
    await page.goto('/#/pages/auth/index')
  await submitSignInForm(page, account, password)
}

/** Types digits on the app's own keypad. */
async function press(page: Page, digits: string) {
  for (const digit of digits)
    await button(page, digit).click()
}

async function newBrowser(browser: Browser): Promise<Page> {
  return (await browser.newContext()).newPage()
}

test('a new user registers with an avatar and signs in', async ({ page, request }) => {
  await page.goto('/#/pages/auth/register')
  await fieldByPlaceholder(page, '请输入昵称').fill('小满')
  await fieldByPlaceholder(page, '请输入手机号').fill('13800138000')
  await fieldByPlaceholder(page, '请输入登录密码').fill('abcdefgh')
  const code = await solvePuzzleAndGetCode(page, request, () => button(page, '获取验证码').click())
  await expect(topPage(page).getByRole('timer')).toHaveText(/^(60|5\d)s$/)
  await fieldByPlaceholder(page, '请输入验证码').fill(code)
  await button(page, '注册').click()
  await expect(page.getByRole('status').filter({ hasText: '密码需使用字母加数字组合' })).toBeVisible()
  await fieldByPlaceholder(page, '请输入登录密码').fill(PASSWORD)
  await button(page, '注册').click()
  await expectHint(page, '请勾选用户协议')
  expect(await receivedRequests(request, '/user/register')).toEqual([])

  const chooser = page.waitForEvent('filechooser')
  await button(page, '选择头像').click()
  await (await chooser).setFiles({ name: 'me.png', mimeType: 'image/png', buffer: await page.screenshot() })
  await page.getByRole('button', { name: '完成' }).click()
  await topPage(page).getByRole('checkbox').check()
  await button(page, '注册').click()
  await expectHint(page, '注册成功,请登录')
  await expectPage(page, 'pages/auth/index')

  await expect(fieldByPlaceholder(page, '请输入用户名/手机号')).toHaveValue('13800138000')
  await fieldByPlaceholder(page, '请输入登录密码').fill(PASSWORD)
  const preview = topPage(page).getByAltText('头像')
  await expect(preview).toHaveAttribute('src', /\/file\/user-icon\/\d+$/)
  const picture = await request.get((await preview.getAttribute('src'))!)
  expect(picture.headers()['content-type']).toMatch(/png|jpeg/)
  await topPage(page).getByRole('checkbox').check()
  await button(page, '登录').click()
  await expectChatTab(page)
})

test('signing in with a new browser requires a code, and signs out the first one', async ({ page, browser, request }) => {
  await signIn(page, '13800000001', PASSWORD)
  await expectChatTab(page)
  // An open question doesn't hide why the user was signed out.
  await openPage(page, '/pages/member/setting')
  await button(page, '退出登录').click()

  const other = await newBrowser(browser)
  await signIn(other, '13800000001', PASSWORD)
  await expect(other.getByText('非常用设备登录，请输入验证码验证')).toBeVisible()
  // On a new device, the puzzle opens by itself.
  const code = await solvePuzzleAndGetCode(other, request, async () => {})
  await expect(topPage(other).getByRole('timer')).toHaveText(/s后重新获取验证码$/)
  const wrong = code === '000000' ? '111111' : '000000'
  await press(other, wrong)
  await expectHint(other, '验证码错误')
  await expect(topPage(other).getByRole('group', { name: '验证码，已输入0位' })).toHaveText('')
  await press(other, code)
  await expectChatTab(other)

  await expect(page.getByRole('alertdialog', { name: '登录提示' })).toBeVisible()
  await page.getByRole('button', { name: '确定' }).click()
  await expectPage(page, 'pages/auth/login_arr')
  await page.reload()
  await expect(button(page, '登录')).toBeVisible()
})

test('signing in by user name on a new device sends a code to the account\'s phone number', async ({ page, browser, request }) => {
  await signIn(page, '孙浩然', PASSWORD)
  await expectChatTab(page)
  const other = await newBrowser(browser)
  await signIn(other, '孙浩然', PASSWORD)
  await expect(other.getByText('验证码已发送到+86138****0009')).toBeVisible()
  await press(other, await solvePuzzleAndGetCode(other, request, async () => {}))
  await expectChatTab(other)
})

test('after a reset, only the new password works', async ({ page, request }) => {
  // Opened by its address, the page for a forgotten password has the start page below it.
  await page.goto('/#/pages/auth/forgot_password')
  for (const name of ['返回', '登录', '忘记密码？'])
    await button(page, name).click()
  await fieldByPlaceholder(page, '请输入手机号').fill('13800000003')
  await fieldByPlaceholder(page, '请输入新密码').fill('new12345')
  const code = await solvePuzzleAndGetCode(page, request, () => button(page, '获取验证码').click())
  await fieldByPlaceholder(page, '请输入验证码').fill(code)
  await button(page, '重置密码').click()
  await expectHint(page, '重置密码成功,请登录')
  await expectPage(page, 'pages/auth/index')

  await signIn(page, '13800000003', PASSWORD)
  await expectHint(page, '账号或密码错误')
  await fieldByPlaceholder(page, '请输入登录密码').fill('new12345')
  await button(page, '登录').click()
  await expectChatTab(page)
})

test('a new user with a Quorvel phone number sets a password, which then works by itself', async ({ page, browser, request }) => {
  await page.goto('/#/pages/auth/kvt_login')
  await fieldByPlaceholder(page, '请输入手机号').fill('13900000001')
  const code = await solvePuzzleAndGetCode(page, request, () => button(page, '获取验证码').click())
  await fieldByPlaceholder(page, '请输入验证码').fill(code)
  await button(page, '登录').click()
  await expect(page.getByText('请设置Mivora登录密码')).toBeVisible()
  await fieldByPlaceholder(page, '请输入密码').fill(PASSWORD)
  await fieldByPlaceholder(page, '请再一次输入密码').fill('abcd1235')
  await button(page, '设置').click()
  await expect(page.getByText('俩次密码不一致')).toBeVisible()
  await fieldByPlaceholder(page, '请再一次输入密码').fill(PASSWORD)
  await button(page, '设置').click()
  await expectHint(page, '设置成功')
  await expectChatTab(page)

  const other = await newBrowser(browser)
  await signIn(other, '13900000001', PASSWORD)
  await expect(other.getByText('非常用设备登录，请输入验证码验证')).toBeVisible()
})

test('two accounts on one device can switch, and keep separate chats', async ({ page, request }) => {
  const friends = [await createPerson(request, '安娜'), await createPerson(request, '博文')]
  const people = [await createPerson(request, '林夏', [friends[0].user.id]), await createPerson(request, '周行', [friends[1].user.id])]
  for (const [at, { user }] of people.entries())
    await devRequest(request, 'fill', { userId: user.id, friends: 1, chats: 1, messages: at + 1 })
  const chats = topPage(page).getByRole('listitem').filter({ hasText: '条]' })

  await signIn(page, people[0].user.telephone.slice(3), PASSWORD)
  await expect(chats).toHaveText([/安娜/])

  await simulatePhoneEvent(page, 'open', { url: '/pages/member/change_account' })
  await button(page, '添加账号').click()
  await button(page, '登录其他账号').click()
  await signIn(page, people[1].user.telephone.slice(3), PASSWORD)
  await expect(page.getByText('切换账号中...')).toBeVisible()
  await expectChatTab(page)
  await expect(chats).toHaveText([/博文/])

  await simulatePhoneEvent(page, 'open', { url: '/pages/member/change_account' })
  await expect(topPage(page).getByRole('listitem').filter({ hasText: '当前使用' })).toContainText('周行')
  await devRequest(request, 'fault', { path: '/user/switchAccount', mode: 'slow', ms: 3000 })
  await button(page, '林夏').click()
  await page.getByRole('alertdialog').getByRole('button', { name: '确定' }).click()
  const response = page.waitForResponse('**/user/switchAccount')
  await expect(page.getByText('切换账号中...')).toBeVisible()
  await simulatePhoneEvent(page, 'back')
  await response
  await page.waitForTimeout(500)
  await expect(topPage(page).getByRole('listitem').filter({ hasText: '当前使用' })).toContainText('周行')

  await button(page, '林夏').click()
  await page.getByRole('alertdialog').getByRole('button', { name: '确定' }).click()
  await expect(page.getByText('切换账号中...')).toBeVisible()
  await expectChatTab(page)
  await expect(chats).toHaveText([/安娜/])
})

test('a slow sign-in that the user has left doesn\'t replace the next one', async ({ page, request }) => {
  const [left, next] = await createFriends(request, '林夏', '周行')
  await page.goto('/')
  await devRequest(request, 'fault', { path: '/user/login', mode: 'slow', ms: 5000 })
  await tapAndPause(button(page, '登录'))
  const response = page.waitForResponse(reply => !!reply.request().postData()?.includes(left.user.telephone.slice(3)))
  await signIn(page, left.user.telephone.slice(3), PASSWORD)
  await expect.poll(() => receivedRequests(request, '/user/login')).toHaveLength(1)
  await simulatePhoneEvent(page, 'back')
  await tapAndPause(button(page, '登录'))
  await signIn(page, next.user.telephone.slice(3), PASSWORD)
  await expectChatTab(page)
  await response
  await page.waitForTimeout(500)
  await expect(page.getByText('切换账号中...')).toBeHidden()
  expect(await page.evaluate(() => JSON.parse(localStorage.getItem('user')!).name)).toBe('周行')
})

test('a rejected token at the first start signs out with one message', async ({ page, request }) => {
  const { user } = await createPerson(request, '林夏')
  await page.addInitScript((user) => {
    localStorage.setItem('accessToken', '"expired"')
    localStorage.setItem('user', JSON.stringify(user))
  }, user)
  await page.goto('/')
  const dialog = page.getByRole('alertdialog', { name: '登录提示' })
  await dialog.getByRole('button').click()
  await expectPage(page, 'pages/auth/login_arr')
  await page.waitForTimeout(1000)
  await expect(dialog).toBeHidden()
  expect(await page.evaluate(() => localStorage.getItem('userAll'))).toBe(null)
})

test('the next user of a device finds no data of the previous one', async ({ page, request }) => {
  const [friend, me, next] = [await createPerson(request, '安娜'), await createPerson(request, '林夏'), await createPerson(request, '博文')]
  await request.post('/dev/fill', { data: { userId: me.user.id, friends: 2, chats: 2, messages: 2 } })
  await signIn(page, me.user.telephone.slice(3), PASSWORD)
  await expectChatTab(page)
  for (const url of ['/pages/member/user_info?uid=1', `/pages/member/user_info?uid=${friend.user.id}`, '/pages/dialog/index?id=1&action=0', '/pages/skin/index']) {
    await simulatePhoneEvent(page, 'open', { url })
    await expectPage(page, url.slice(1).split('?')[0])
    await waitForAnimations(page)
  }
  await simulatePhoneEvent(page, 'open', { url: '/pages/member/setting' })
  await button(page, '退出登录').click()
  await page.getByRole('alertdialog').getByRole('button', { name: '确定' }).click()
  await button(page, '登录').click()
  await signIn(page, next.user.telephone.slice(3), PASSWORD)
  await expectChatTab(page)

  const known = () => page.evaluate(() => {
    const { __vue_app__: app } = document.querySelector('#app') as unknown as { __vue_app__: { config: { globalProperties: { $pinia: { state: { value: unknown } } } } } }
    return JSON.stringify([app.config.globalProperties.$pinia.state.value, { ...localStorage }])
  })
  await expect.poll(known).toContain('博文')
  for (const trace of ['林夏', me.user.telephone, '安娜', '朋友1'])
    expect(await known()).not.toContain(trace)
})

test('a failed account switch returns to the previous account', async ({ page, request }) => {
  await signIn(page, '13800000005', PASSWORD)
  await expectChatTab(page)
  // Waits until the user is signed in completely, because an unfinished sign-in would open the chats again.
  await page.locator('.mask[aria-busy]').waitFor({ state: 'hidden' })
  await page.goto('/#/pages/auth/index?type=changeAccount')
  await devRequest(request, 'fault', { path: '/account/data', mode: 'refuse', code: 500 })
  await signIn(page, '13800000006', PASSWORD)
  await expectChatTab(page)
  expect(await page.evaluate(() => JSON.parse(localStorage.getItem('user')!).telephone)).toContain('13800000005')
})

test('after switching between sign-in methods, the next code is still delayed', async ({ page, request }) => {
  await page.goto('/#/pages/auth/index')
  await fieldByPlaceholder(page, '请输入用户名/手机号').fill('13800000003')
  await button(page, '短信验证码登录').click()
  await solvePuzzleAndGetCode(page, request, () => button(page, '获取验证码').click())
  await button(page, '密码登录').click()
  await button(page, '短信验证码登录').click()
  await expect(topPage(page).getByRole('timer')).toHaveText(/^(?:60|5\d|4\d)s$/)
  await expect(button(page, '获取验证码')).toHaveCount(0)
})

test('a large account is complete after the first sign-in, even if the page is reloaded during it', async ({ page, request }) => {
  const { user } = await createPerson(request, '林夏')
  await devRequest(request, 'fill', { userId: user.id, friends: 3000, groups: 39, members: 30 })
  await devRequest(request, 'fill', { userId: user.id, groups: 1, members: 5000 })
  await devRequest(request, 'fault', { path: '/account/data/second', mode: 'slow', ms: 3000 })
  await signIn(page, user.telephone.slice(3), PASSWORD)
  await expect(page.getByText('初始化本地数据库')).toBeVisible()
  await expect.poll(() => receivedRequests(request, '/account/data/second')).toHaveLength(1)
  await page.reload()
  await expectChatTab(page)
  await expect.poll(() => page.evaluate(id => localStorage.getItem(`${id}_FILLED`), user.id), { timeout: 30_000 }).toBe('true')
  await topPage(page).getByText('通讯录').first().click()
  await expect(topPage(page).getByText('朋友1000', { exact: true })).toBeVisible()
})

test('missing contacts are reported as a failure instead of an empty list, and load later by themselves', async ({ page, request }) => {
  const [me] = await createFriends(request, '林夏', '安娜')
  await devRequest(request, 'fill', { userId: me.user.id, groups: 1 })
  await devRequest(request, 'fault', { path: '/account/data/second', mode: 'slow', ms: 2000 })
  await signIn(page, me.user.telephone.slice(3), PASSWORD)
  await expect.poll(() => receivedRequests(request, '/account/data/second')).toHaveLength(1)
  await page.route('**/account/data*', route => route.abort())
  await page.reload()
  await expectChatTab(page)
  await topPage(page).getByText('通讯录').first().click()
  const book = topPage(page).getByRole('tabpanel', { name: '通讯录' })
  await expect(book.getByText('联系人没有加载出来')).toBeVisible()
  await book.getByRole('button', { name: '重试' }).click()
  await expectHint(page, '网络连接失败，请稍后重试')
  await expect(book.getByText('联系人没有加载出来')).toBeVisible()
  await tapAndPause(book.getByRole('button', { name: '群聊' }))
  await expect(topPage(page).getByText('没有加载出来')).toBeVisible()

  await page.unroute('**/account/data*')
  await expect(topPage(page).getByText('1个群聊')).toBeVisible()
  await tapAndPause(button(page, '返回'))
  await expect(book.getByText('安娜')).toBeVisible()
})

test('a failed sign-in can be repeated and leaves no data behind, and neither does signing out', async ({ page, request }) => {
  await page.goto('/#/pages/auth/index')
  await expect(fieldByPlaceholder(page, '请输入登录密码')).toBeVisible()
  await page.context().setOffline(true)
  await signIn(page, '13800000004', PASSWORD)
  await expectHint(page, '网络连接失败，请稍后重试')
  await expect(button(page, '登录')).toBeEnabled()
  expect(await page.evaluate(() => Object.keys(localStorage).filter(key => /token|user/i.test(key)))).toEqual([])

  await page.context().setOffline(false)
  await devRequest(request, 'fault', { path: '/account/data', mode: 'refuse', code: 500, message: '系统繁忙' })
  await button(page, '登录').click()
  await expect(page.getByText('验证失败，请重新登录。')).toBeVisible()
  await expect(button(page, '登录')).toBeEnabled()
  expect(await page.evaluate(() => [localStorage.getItem('accessToken'), localStorage.getItem('userAll')])).toEqual([null, null])
  await button(page, '登录').click()
  await expectChatTab(page)

  // Signing out works offline, too. The server is informed later.
  await simulatePhoneEvent(page, 'open', { url: '/pages/member/setting' })
  await expect(button(page, '退出登录')).toBeVisible()
  await page.context().setOffline(true)
  await button(page, '退出登录').click()
  await page.getByRole('alertdialog').getByRole('button', { name: '确定' }).click()
  await expect(button(page, '注册')).toBeVisible()
  expect(await page.evaluate(() => [localStorage.getItem('accessToken'), localStorage.getItem('userAll')])).toEqual([null, '[]'])
  await page.context().setOffline(false)
  await expect.poll(() => receivedRequests(request, '/user/logout')).toHaveLength(1)
})

test('a banned user is informed and signed out, and the camera turns off at once', async ({ page, request }) => {
  for (const path of ['/pages/index/scan', '/pages/live/index']) {
    const { user } = await createPerson(request, '林夏')
    await signIn(page, user.telephone.slice(3), PASSWORD)
    await expect(page.getByText('空无一人，快找个人聊聊吧~').first()).toBeVisible()
    const openDevices = await trackDevices(page)
    await openPage(page, path)
    await expect.poll(openDevices).toEqual(['video'])
    await devRequest(request, 'ban', { userId: user.id })
    const dialog = page.getByRole('alertdialog', { name: '登录提示' })
    await expect(dialog).toContainText('已被系统禁用')
    await expect.poll(openDevices).toEqual([])
    await dialog.getByRole('button').click()
    await expect(button(page, '登录')).toBeVisible()
  }
})

test('signing out works when the database can\'t be opened, and the next user can\'t open the account', async ({ browser, request }) => {
  const page = await openApp(browser, await createPerson(request, '林夏'))
  const known = (tab = page) => tab.evaluate(() => localStorage.getItem('userAll'))
  await expect.poll(() => known()).toContain('林夏')
  const second = await page.context().newPage()
  await second.goto('/')
  const dialog = second.getByRole('alertdialog').filter({ hasText: '另一个页面' })
  await dialog.getByRole('button', { name: '退出登录' }).click()
  await expect(button(second, '注册')).toBeVisible()
  await expect(button(page, '注册')).toBeVisible()
  expect(await known(second)).toBe('[]')
  expect(await receivedRequests(request, '/user/logout')).toHaveLength(1)
})
