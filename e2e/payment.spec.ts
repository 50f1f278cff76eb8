import type { APIRequestContext } from '@playwright/test'
import { cashier, channel, PAY_PASSWORD, type } from './paying'
import { appOf, ask, button, dev, field, follow, hint, newPerson, onPage, onTop, open, tab } from './people'
import { codeFor } from './puzzle'
import { expect, test } from './test'

const purse = (request: APIRequestContext, userId: number) => dev<{ points: string, diamonds: number, days: number }>(request, `purse?userId=${userId}`)

test('a membership is paid by card, and friends get theirs in one order', async ({ browser, request }) => {
  const me = await newPerson(request, '林夏', [], { points: 100 })
  const [anna, ben] = [await newPerson(request, '安娜', [], { points: 0 }), await newPerson(request, '贝宁', [], { points: 0 })]
  const without = await newPerson(request, '陈默')
  const page = await appOf(browser, me)

  await open(page, '/pages/bank_card/index')
  await follow(button(page, '添加银行卡'))
  // No card is called invalid before its bank was told.
  await dev(request, 'fault', { path: '/ankCard/findCardByName', mode: 'drop', times: 2 })
  await field(page, '请填写银行卡号').fill('6220012345678901')
  await field(page, '请填写姓名').fill('林夏')
  await field(page, '请填写身份证').fill('110101199003070011')
  await field(page, '请填写手机号').fill('13700000001')
  await button(page, '确定').click()
  await hint(page, '网络连接失败，请稍后重试')
  await dev(request, 'fault', { path: '/ankCard/findCardByName', mode: 'slow', ms: 1500 })
  const code = await codeFor(page, request, () => button(page, '确定').click())
  await type(page, code)
  await hint(page, '添加银行卡成功')
  await expect(onTop(page).getByText('默认卡')).toBeVisible()

  await open(page, '/pages/vip/index')
  await expect(onTop(page).getByRole('radio', { name: /年度会员/ })).toContainText('立省100')
  await onTop(page).getByRole('checkbox').check()
  await follow(button(page, '立即开通 ¥99'))
  await expect(channel(page, '江南银行')).toBeChecked()
  const payCode = await codeFor(page, request, () => button(page, '立即支付').click())
  expect((await dev(request, 'codes')).at(-1).telephone).toBe('13700000001')
  // The card is charged, and the answer to the code is lost: what the server tells then ends the question.
  await dev(request, 'fault', { path: '/fastPay/messageType/A2004', mode: 'lose' })
  await type(page, payCode)
  await onPage(page, 'pages/vip/recharge_completed')
  await expect(onTop(page).getByText('支付成功')).toBeVisible()
  await follow(button(page, '返回'))

  await open(page, '/pages/vip/friend_recharge')
  await onTop(page).getByRole('checkbox', { name: /为自己充值/ }).click()
  const add = async (telephone: string) => {
    await field(page, '请输入好友的Mivora手机号').fill(telephone)
    await button(page, '添加').click()
  }
  const numberOf = ({ user }: typeof me) => user.telephone.replace('+86', '')
  await add(numberOf(me))
  await hint(page, '请勿添加自己')
  await add(numberOf(anna))
  await expect(onTop(page).getByText('好友1')).toBeVisible()
  await add(numberOf(anna))
  await hint(page, '请勿重复添加')
  await add(numberOf(without))
  await hint(page, '该用户未绑定Quorvel账号')
  await add(numberOf(ben))
  await expect(onTop(page).getByText('（已选2位）')).toBeVisible()
  await onTop(page).getByRole('radio', { name: /月度会员/ }).last().click()
  // Nobody types his friends again after a reload.
  await page.reload()
  await expect(onTop(page).getByText('（已选2位）')).toBeVisible()
  await expect(onTop(page).getByRole('radio', { name: /月度会员/ }).last()).toBeChecked()
  await onTop(page).getByRole('checkbox', { name: /会员服务协议/ }).check()
  await follow(button(page, '立即续费 ¥114'))
  await channel(page, '支付宝支付').click()
  await button(page, '立即支付').click()
  await cashier(page, '确认付款').click()
  await onPage(page, 'pages/vip/recharge_completed')
  expect([(await purse(request, anna.user.id)).days, (await purse(request, ben.user.id)).days, (await purse(request, me.user.id)).days]).toEqual([365, 30, 365])

  await follow(button(page, '返回'))
  await open(page, '/pages/index/center')
  await expect(onTop(page).getByText('会员剩余365天')).toBeVisible()
  await expect(tab(page, '我的')).toBeVisible()
})

test('the server alone says what was paid: cancelled, unheard, late, not installed, closed', async ({ browser, request }) => {
  const me = await newPerson(request, '林夏', [], { points: 0 })
  const page = await appOf(browser, me, '/#/pages/vip/index')
  await onTop(page).getByRole('checkbox').check()
  await follow(onTop(page).getByRole('button', { name: /立即(?:开通|续费) ¥99/ }))
  await expect(channel(page, '支付宝支付')).toBeVisible()
  // Nobody waits for the sheet any more: the page that had opened it is there again.
  await page.reload()
  await onPage(page, 'pages/vip/index')
  await onTop(page).getByRole('checkbox').check()
  const begin = async (name: string) => {
    await follow(onTop(page).getByRole('button', { name: /立即(?:开通|续费) ¥99/ }))
    await channel(page, name).click()
    await button(page, '立即支付').click()
  }
  await begin('支付宝支付')
  await cashier(page, '取消付款').click()
  await hint(page, '支付宝支付失败')
  await expect(onTop(page).getByText('支付失败')).toBeVisible()
  await follow(button(page, '返回'))

  // Half an hour at the cashier: the order is closed, and its money isn't lost.
  await begin('支付宝支付')
  await expect(cashier(page, '确认付款')).toBeVisible()
  await dev(request, 'clock', { ms: 31 * 60_000 })
  await cashier(page, '确认付款').click()
  await expect(page.getByText('该订单已不能付款。已付的款项会原路退回。')).toBeVisible()
  await page.getByRole('button', { name: '知道了' }).click()
  await onPage(page, 'pages/vip/index')

  await dev(request, 'missingApps', { apps: ['alipay'] })
  await begin('支付宝支付')
  await hint(page, '调起支付宝支付失败')
  await dev(request, 'missingApps', { apps: [] })

  // The sheet still stands for another choice. Who only looks at the cashier has neither paid nor failed.
  await channel(page, '微信支付').click()
  await button(page, '立即支付').click()
  await cashier(page, '直接返回应用').click()
  await page.getByRole('button', { name: '知道了' }).click()
  await onPage(page, 'pages/vip/index')
  expect((await purse(request, me.user.id)).days).toBe(0)

  await begin('微信支付')
  await cashier(page, '付款，但应用收不到通知').click()
  await expect(onTop(page).getByText('支付成功')).toBeVisible()
  expect((await purse(request, me.user.id)).days).toBe(365)

  await dev(request, 'payChannels', { closed: ['alipay', 'wxpay', 'fastpay', 'jlAlipay'] })
  await page.goto('/#/pages/vip/index')
  await onTop(page).getByRole('checkbox').check()
  await follow(button(page, '立即续费 ¥99'))
  await button(page, '立即支付').click()
  await hint(page, '线上支付已关闭')
})

test('points buy diamonds once, however often their password is typed', async ({ browser, request }) => {
  const me = await newPerson(request, '林夏', [], { points: 10 })
  const page = await appOf(browser, me)
  const before = (await purse(request, me.user.id)).diamonds
  await open(page, '/pages/live/live_top_up')
  await button(page, '立即兑换0.2工分').click()
  await hint(page, '请阅读并同意充值协议和充值安全提示')
  await onTop(page).getByRole('checkbox').check()

  await button(page, '立即兑换0.2工分').click()
  // A tap beside the keys isn't one on the page below.
  await onTop(page).getByText('*请输入Quorvel二级密码').click()
  await type(page, '111111')
  await hint(page, '二级密码错误')

  // The server gives, and the answer is lost.
  await dev(request, 'fault', { path: '/imUserGiftInfo/userRecharge', mode: 'lose' })
  await button(page, '立即兑换0.2工分').click()
  await type(page, PAY_PASSWORD)
  await hint(page, '网络连接失败，请稍后重试')
  await page.reload()
  await open(page, '/pages/live/live_top_up')
  await onTop(page).getByRole('checkbox').check()
  await button(page, '立即兑换0.2工分').click()
  await type(page, PAY_PASSWORD)
  await expect(page.getByText('刚才那次已经成功，要再来一次吗？')).toBeVisible()
  await page.getByRole('button', { name: '不用了' }).click()
  await expect(page.getByText('充值成功')).toBeVisible()
  expect(await purse(request, me.user.id)).toMatchObject({ diamonds: before + 10, points: '9.79' })
})

test('a sign-out in the middle of a payment leaves no cashier behind, and money that comes later is told', async ({ browser, request }) => {
  const me = await newPerson(request, '林夏', [], { points: 0 })
  const page = await appOf(browser, me, '/#/pages/vip/index')
  await onTop(page).getByRole('checkbox').check()
  await follow(button(page, '立即开通 ¥99'))
  await channel(page, '微信支付').click()
  await button(page, '立即支付').click()
  await expect(cashier(page, '确认付款')).toBeVisible()
  const till = page.locator('iframe[title="收银台"]')
  const order = new URL((await till.getAttribute('src'))!).searchParams.get('order')

  await ask(request, me, 'get', '/user/logout')
  await page.getByRole('alertdialog', { name: '登录提示' }).getByRole('button').click()
  await expect(till).toBeHidden()
  await button(page, '登录').click()
  await field(page, '请输入用户名/手机号').fill(me.user.telephone.replace('+86', ''))
  await field(page, '请输入登录密码').fill('abcd1234')
  await onTop(page).getByRole('checkbox').check()
  await button(page, '登录').click()
  await onPage(page, 'pages/index/index')
  await dev(request, 'charge', { order, way: 'pay' })
  await hint(page, '支付成功')
})
