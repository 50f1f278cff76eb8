import type { Page } from '@playwright/test'
import type { Person } from './people'
import { button, createPerson, devRequest, expectHint, expectPage, fieldByPlaceholder, openApp, openPage, receivedRequests, requestAs, simulatePhoneEvent, submitSignInForm, topPage } from './people'
import { expect, test } from './test'

const PASSWORD = 'abcd1234'

async function enterPassword(page: Page, telephone: string, password: string) {
  await page.goto('/#/pages/auth/index')
  await submitSignInForm(page, telephone, password)
}

test('a new password replaces the old one and signs out the other devices', async ({ browser, page: elsewhere, request }) => {
  const me = await createPerson(request, '林夏')
  const lost = await devRequest<Person>(request, 'signIn', { userId: me.user.id, kind: 'desktop', cid: 'lost' })
  const page = await openApp(browser, me, '/#/pages/member/account_and_security')
  await button(page, '修改密码').click()
  const change = async (before: string, after: string, again = after) => {
    await fieldByPlaceholder(page, '请输入您的旧密码').fill(before)
    await fieldByPlaceholder(page, '请输入您的新密码').fill(after)
    await fieldByPlaceholder(page, '请确认您的新密码').fill(again)
    await button(page, '确定').click()
  }
  await button(page, '确定').click()
  await expect(topPage(page).getByRole('alert')).toHaveText(['请输入您的旧密码', '请输入您的新密码', '请确认您的新密码'])
  await change(PASSWORD, PASSWORD, 'other')
  await expectHint(page, '旧密码和新密码一致')
  await change(PASSWORD, 'efgh5678', 'other')
  await expectHint(page, '新密码和确认密码不一致')
  expect(await receivedRequests(request, '/user/password')).toEqual([])
  await change('wrong123', 'efgh5678')
  await expectHint(page, '密码错误')
  await change(PASSWORD, 'efgh5678')
  await expectHint(page, '修改密码成功')
  await expectPage(page, 'pages/member/account_and_security')

  expect((await request.get('/user/getUserInfo', { headers: { 'access-token': lost.token } })).status()).toBe(401)
  expect((await requestAs(request, me, 'GET', '/user/getUserInfo')).name).toBe('林夏')
  await enterPassword(elsewhere, me.user.telephone, PASSWORD)
  await expectHint(elsewhere, '账号或密码错误')
  await fieldByPlaceholder(elsewhere, '请输入登录密码').fill('efgh5678')
  await button(elsewhere, '登录').click()
  await expectPage(elsewhere, 'pages/index/index')
})

test('teenager mode survives a restart and ends only with its password', async ({ browser, request }) => {
  const page = await openApp(browser, await createPerson(request, '林夏'), '/#/pages/member/teenagers')
  await button(page, '开启青少年模式').click()
  await expectHint(page, '青少年模式已开启')
  await expectPage(page, 'pages/index/center')
  await page.reload()
  await openPage(page, '/pages/index/moments')
  await expect(button(page, '视频号')).toBeVisible()
  await expect(button(page, '附近')).toHaveCount(0)

  await openPage(page, '/pages/member/teenagers')
  await button(page, '关闭青少年模式').click()
  await fieldByPlaceholder(page, '请输入用户密码').fill('guess123')
  await button(page, '验证').click()
  await expectHint(page, '密码错误')
  await fieldByPlaceholder(page, '请输入用户密码').fill(PASSWORD)
  await button(page, '验证').click()
  await expectHint(page, '青少年模式已关闭')
  await expectPage(page, 'pages/index/center')
  await openPage(page, '/pages/index/moments')
  await expect(button(page, '附近')).toBeVisible()
})

test('a Quorvel account is linked on the security page, and its features stay available', async ({ browser, request }) => {
  const page = await openApp(browser, await devRequest<Person>(request, 'signIn', { userId: 2 }), '/#/pages/member/account_and_security')
  await button(page, 'Quorvel账号 绑定').click()
  await button(page, '绑定Quorvel').click()
  await expectPage(page, 'pages/member/kvt_binding')
  await button(page, '账号绑定').click()
  await fieldByPlaceholder(page, '请输入账号（暂只支持KM和JX开头账号）').fill('100002')
  await fieldByPlaceholder(page, '请输入密码').fill(PASSWORD)
  await button(page, '绑定').click()
  await expect(topPage(page).getByRole('alert')).toHaveText('暂只支持KM和JX开头账号')
  await fieldByPlaceholder(page, '请输入账号（暂只支持KM和JX开头账号）').fill('KM100002')
  await button(page, '绑定').click()
  await expectHint(page, '绑定成功')
  await expectPage(page, 'pages/member/account_and_security')
  await expect(topPage(page).getByText('KM1****0002')).toBeVisible()
})

test('a cancelled account is deleted on the server and on the device', async ({ browser, request }) => {
  const me = await createPerson(request, '林夏')
  const page = await openApp(browser, me, '/#/pages/member/account_and_security')
  const held = () => page.evaluate(async (id) => {
    const databases = await (await navigator.storage.getDirectory()).getDirectoryHandle('databases')
    const folders = []
    for await (const [name] of (databases as unknown as { entries: () => AsyncIterable<[string]> }).entries())
      folders.push(name)
    return [...folders, ...Object.keys(localStorage)].filter(key => key.includes(String(id))).concat(localStorage.getItem('userAll')?.includes('林夏') ? 'userAll' : [])
  }, me.user.id)
  expect(await held()).toContain(String(me.user.id))

  await button(page, '注销账号').click()
  await expect(button(page, '注销')).toBeDisabled()
  await topPage(page).getByRole('checkbox').check()
  await request.post('/dev/fault', { data: { path: '/user/unregister', mode: 'refuse', code: 500, message: '还有未完成的订单' } })
  await button(page, '注销').click()
  await expectHint(page, '还有未完成的订单')
  await button(page, '注销').click()
  await expectPage(page, 'pages/auth/login_arr')
  await expect.poll(held).toEqual([])

  await enterPassword(page, me.user.telephone, PASSWORD)
  await expectHint(page, '账号或密码错误')
})

test('the largest font applies to chats and all pages at once, and stays set on the device', async ({ browser, request }) => {
  const me = await createPerson(request, '林夏', [1])
  await request.post('/dev/packet', { data: { userId: me.user.id, packet: { action: '0', sender: 1, receiver: me.user.id, content: '你好', format: 0 } } })
  const page = await openApp(browser, me)
  await page.setViewportSize({ width: 320, height: 568 })
  await openPage(page, '/pages/member/set_font_size')
  await topPage(page).getByRole('slider', { name: '字体大小' }).press('End')
  await expect(topPage(page).getByText('超大')).toBeVisible()
  await simulatePhoneEvent(page, 'back')

  const rpxOf = (text: string | RegExp) => topPage(page).getByText(text).last().evaluate(element => Math.round(Number.parseFloat(getComputedStyle(element).fontSize) * 750 / 320))
  expect([await rpxOf(/^陈雨$/), await rpxOf('你好')]).toEqual([52, 48])
  await topPage(page).getByRole('listitem').filter({ hasText: '你好' }).click()
  await expectPage(page, 'pages/dialog/index')
  await expect(topPage(page).locator('article').getByText('你好')).toBeVisible()
  expect(await rpxOf('你好')).toBe(60)

  await openPage(page, '/pages/member/setting')
  await button(page, '退出登录').click()
  await page.getByRole('alertdialog').getByRole('button', { name: '确定' }).click()
  await expectPage(page, 'pages/auth/login_arr')
  expect(await page.evaluate(() => [localStorage.getItem('accessToken'), localStorage.getItem('page_font_size')])).toEqual([null, '"page_font_size_max_plus_pro_x"'])
})
