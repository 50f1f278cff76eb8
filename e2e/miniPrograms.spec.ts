import type { Page } from '@playwright/test'
import type { Person } from './people'
import { MINI_PROGRAMS } from '../src/common/miniPrograms'
import { appOf, button, dev, onPage, onTop, open, panel, requestsTo } from './people'
import { expect, test } from './test'

const program = (page: Page) => onTop(page).frameLocator('iframe')
const openProgram = (page: Page, id: string, path = '') => open(page, `/pages/mini_program/index?id=${id}&path=${encodeURIComponent(path)}`)

test('a service within the app learns who opens it, takes payments, and is installed once', async ({ browser, request }) => {
  const me = await dev<Person>(request, 'signIn', { userId: 1 })
  const page = await appOf(browser, me)
  const logged: string[] = []
  page.on('console', message => logged.push(message.text()))
  await openProgram(page, MINI_PROGRAMS.hotel, '/pages/index/hotelDetail?hotelID=7')
  await expect(program(page).getByText('/pages/index/hotelDetail?hotelID=7')).toBeVisible()
  await expect(program(page).getByText('mvrx')).toBeVisible()
  await program(page).getByRole('button', { name: '支付 ￥368' }).click()
  await onPage(page, 'pages/choose_payment/choose_payment')
  expect(page.url()).toMatch(/species=2&money=368$/)
  expect(logged.join()).not.toContain('H20270101')
  await panel(page, 'back')
  // A tap goes through the sheet that fades, but not before that has been drawn.
  await expect(page.locator('[data-page="pages/choose_payment/choose_payment"]')).toHaveCount(0)
  await program(page).getByRole('button', { name: '关闭小程序' }).click()
  await onPage(page, 'pages/index/index')

  await openProgram(page, MINI_PROGRAMS.hotel)
  await expect(program(page).getByRole('button', { name: '分享酒店' })).toBeVisible()
  expect(await requestsTo(request, `/applet/${MINI_PROGRAMS.hotel}`)).toHaveLength(1)

  await open(page, '/pages/member/setting')
  await button(page, '退出登录').click()
  await page.getByRole('alertdialog').getByRole('button', { name: '确定' }).click()
  await onPage(page, 'pages/auth/login_arr')
  await expect(page.locator('iframe')).toHaveCount(0)
})

test('a proxy\'s page in place of a service isn\'t kept', async ({ browser, request }) => {
  const page = await appOf(browser, await dev<Person>(request, 'signIn', { userId: 1 }))
  await page.route('**/applet/*', route => route.fulfill({ body: '<h1>Sign in to this network</h1>', contentType: 'text/html', headers: { 'access-control-allow-origin': '*' } }), { times: 1 })
  await openProgram(page, MINI_PROGRAMS.hotel)
  await expect(program(page).getByText('Sign in to this network')).toBeVisible()
  await panel(page, 'back')
  await openProgram(page, MINI_PROGRAMS.hotel)
  await expect(program(page).getByRole('button', { name: '分享酒店' })).toBeVisible()
})

test('each service opens what it may open, and leads back', async ({ browser, request }) => {
  const page = await appOf(browser, await dev<Person>(request, 'signIn', { userId: 1 }))
  const leads: [id: string, label: string, to: string][] = [
    [MINI_PROGRAMS.charity, '分享项目', 'pages/share/public_welfare'],
    [MINI_PROGRAMS.wheel, '邀请助力', 'pages/share/turntable'],
    [MINI_PROGRAMS.wheel, '关闭小程序', 'pages/index/index'],
    [MINI_PROGRAMS.hotel, '兑换优惠券', 'pages/gongfen_mall/index'],
    [MINI_PROGRAMS.hotel, '使用优惠券', 'pages/ticket/index'],
    [MINI_PROGRAMS.hotel, '管理银行卡', 'pages/bank_card/index'],
    [MINI_PROGRAMS.hotel, '分享酒店', 'pages/share/hotel'],
    [MINI_PROGRAMS.idleGoods, '支付 ￥680', 'pages/choose_payment/choose_payment'],
    [MINI_PROGRAMS.idleGoods, '提现 ￥50', 'pages/choose_payment/choose_payment'],
    [MINI_PROGRAMS.idleGoods, '分享物品', 'pages/share/leave_unused'],
    [MINI_PROGRAMS.idleGoods, '联系卖家', 'pages/dialog/index'],
    [MINI_PROGRAMS.pointsMall, '分享商品', 'pages/share/gongfen_mall'],
    // The user has bound an account: the service has done its part, and goes.
    [MINI_PROGRAMS.sisterPlatform, '注册完成', 'pages/index/index'],
  ]
  for (const [id, label, to] of leads) {
    await openProgram(page, id)
    await program(page).getByRole('button', { name: label }).click()
    await onPage(page, to)
    await expect(async () => {
      await open(page, '/pages/index/index')
      await expect(onTop(page)).toHaveAttribute('data-page', 'pages/index/index', { timeout: 500 })
    }).toPass()
  }
})
