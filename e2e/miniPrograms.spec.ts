import type { Page } from '@playwright/test'
import type { Person } from './people'
import { MINI_PROGRAMS } from '../src/common/miniPrograms'
import { button, devRequest, expectPage, openApp, openPage, receivedRequests, simulatePhoneEvent, topPage } from './people'
import { expect, test } from './test'

const miniProgram = (page: Page) => topPage(page).frameLocator('iframe')
const openMiniProgram = (page: Page, id: string, path = '') => openPage(page, `/pages/mini_program/index?id=${id}&path=${encodeURIComponent(path)}`)

test('a mini program receives the user\'s account, takes payments, and is downloaded once', async ({ browser, request }) => {
  const me = await devRequest<Person>(request, 'signIn', { userId: 1 })
  const page = await openApp(browser, me)
  const logged: string[] = []
  page.on('console', message => logged.push(message.text()))
  await openMiniProgram(page, MINI_PROGRAMS.hotel, '/pages/index/hotelDetail?hotelID=7')
  await expect(miniProgram(page).getByText('/pages/index/hotelDetail?hotelID=7')).toBeVisible()
  await expect(miniProgram(page).getByText('mvrx')).toBeVisible()
  await miniProgram(page).getByRole('button', { name: '支付 ￥368' }).click()
  await expectPage(page, 'pages/choose_payment/choose_payment')
  expect(page.url()).toMatch(/species=2&money=368$/)
  expect(logged.join()).not.toContain('H20270101')
  await simulatePhoneEvent(page, 'back')
  // Waits until the payment sheet has closed: it blocks taps on the mini program until it starts to fade out.
  await expect(page.locator('[data-page="pages/choose_payment/choose_payment"]')).toHaveCount(0)
  await miniProgram(page).getByRole('button', { name: '关闭小程序' }).click()
  await expectPage(page, 'pages/index/index')

  await openMiniProgram(page, MINI_PROGRAMS.hotel)
  await expect(miniProgram(page).getByRole('button', { name: '分享酒店' })).toBeVisible()
  expect(await receivedRequests(request, `/applet/${MINI_PROGRAMS.hotel}`)).toHaveLength(1)

  await openPage(page, '/pages/member/setting')
  await button(page, '退出登录').click()
  await page.getByRole('alertdialog').getByRole('button', { name: '确定' }).click()
  await expectPage(page, 'pages/auth/login_arr')
  await expect(page.locator('iframe')).toHaveCount(0)
})

test('a proxy\'s error page isn\'t saved as a mini program', async ({ browser, request }) => {
  const page = await openApp(browser, await devRequest<Person>(request, 'signIn', { userId: 1 }))
  await page.route('**/applet/*', route => route.fulfill({ body: '<h1>Sign in to this network</h1>', contentType: 'text/html', headers: { 'access-control-allow-origin': '*' } }), { times: 1 })
  await openMiniProgram(page, MINI_PROGRAMS.hotel)
  await expect(miniProgram(page).getByText('Sign in to this network')).toBeVisible()
  await simulatePhoneEvent(page, 'back')
  await openMiniProgram(page, MINI_PROGRAMS.hotel)
  await expect(miniProgram(page).getByRole('button', { name: '分享酒店' })).toBeVisible()
})

test('each mini program opens the pages it is allowed to, and returns', async ({ browser, request }) => {
  const page = await openApp(browser, await devRequest<Person>(request, 'signIn', { userId: 1 }))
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
    // After linking the account, the mini program closes by itself.
    [MINI_PROGRAMS.sisterPlatform, '注册完成', 'pages/index/index'],
  ]
  for (const [id, label, to] of leads) {
    await openMiniProgram(page, id)
    await miniProgram(page).getByRole('button', { name: label }).click()
    await expectPage(page, to)
    await expect(async () => {
      await openPage(page, '/pages/index/index')
      await expect(topPage(page)).toHaveAttribute('data-page', 'pages/index/index', { timeout: 500 })
    }).toPass()
  }
})
