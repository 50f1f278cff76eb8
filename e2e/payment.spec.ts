/*
 * Pays for memberships and diamonds through the app and checks on the server what was really
 * booked. The tests prepare people with given points, go through the payment sheet, the keypad or
 * the cashier, and compare the result with `readPurse`, since a success message alone proves
 * nothing. `devRequest` drops, slows or loses requests, moves the server's clock and closes
 * payment channels. Such a disturbance has to be in place before the tap whose request it should
 * hit.
 */
import type { APIRequestContext } from '@playwright/test'
import { cashierButton, PAY_PASSWORD, paymentMethod, typeDigits } from './payments'
import { button, createPerson, devRequest, expectHint, expectPage, fieldByPlaceholder, openApp, openPage, requestAs, submitSignInForm, tabButton, tapAndPause, topPage } from './people'
import { solvePuzzleAndGetCode } from './puzzle'
import { expect, test } from './test'

/**
 * Asks the server directly, past the app. `points` is a string, so it is compared as '9.79' and
 * not as a number.
 */
const readPurse = (request: APIRequestContext, userId: number) => devRequest<{ points: string, diamonds: number, days: number }>(request, `purse?userId=${userId}`)

test('a membership is paid by card, and several friends get theirs with one order', async ({ browser, request }) => {
  const me = await createPerson(request, '林夏', [], { points: 100 })
  const [anna, ben] = [await createPerson(request, '安娜', [], { points: 0 }), await createPerson(request, '贝宁', [], { points: 0 })]
  // Created without `points`, which is not the same as having 0: adding this person to the order
  // is refused further down because no account is bound, whereas the two friends with 0 points are
  // accepted.
  const without = await createPerson(request, '陈默')
  const page = await openApp(browser, me)

  await openPage(page, '/pages/bank_card/index')
  await tapAndPause(button(page, '添加银行卡'))
  // The request to the bank fails, so the card must not be reported as invalid.
  await devRequest(request, 'fault', { path: '/ankCard/findCardByName', mode: 'drop', times: 2 })
  // Listens before the number is typed, because the form looks up the card by itself while it is
  // being filled in. Awaiting this failure uses up the first of the two drops, which leaves the
  // second for the tap on 确定 and its message about the connection.
  const recognition = page.waitForEvent('requestfailed', request => request.url().includes('findCardByName'))
  await fieldByPlaceholder(page, '请填写银行卡号').fill('6220012345678901')
  await fieldByPlaceholder(page, '请填写姓名').fill('林夏')
  await fieldByPlaceholder(page, '请填写身份证').fill('110101199003070011')
  await recognition
  await fieldByPlaceholder(page, '请填写手机号').fill('13700000001')
  await button(page, '确定').click()
  await expectHint(page, '网络连接失败，请稍后重试')
  // This time the lookup succeeds but takes 1.5 seconds, so the tap on 确定 has to cope with an
  // answer that comes late.
  await devRequest(request, 'fault', { path: '/ankCard/findCardByName', mode: 'slow', ms: 1500 })
  const code = await solvePuzzleAndGetCode(page, request, () => button(page, '确定').click())
  await typeDigits(page, code)
  await expectHint(page, '添加银行卡成功')
  await expect(topPage(page).getByText('默认卡')).toBeVisible()

  await openPage(page, '/pages/vip/index')
  await expect(topPage(page).getByRole('radio', { name: /年度会员/ })).toContainText('立省100')
  await topPage(page).getByRole('checkbox').check()
  await tapAndPause(button(page, '立即开通 ¥99'))
  // The card just added is already selected, so the test pays without choosing a method.
  await expect(paymentMethod(page, '江南银行')).toBeChecked()
  const payCode = await solvePuzzleAndGetCode(page, request, () => button(page, '立即支付').click())
  // The newest code went to the phone number entered with the card, not to the one the user signs
  // in with.
  expect((await devRequest(request, 'codes')).at(-1).telephone).toBe('13700000001')
  // The card is charged but the response to the code is lost. The server's payment event then closes the dialog.
  await devRequest(request, 'fault', { path: '/fastPay/messageType/A2004', mode: 'lose' })
  await typeDigits(page, payCode)
  await expectPage(page, 'pages/vip/recharge_completed')
  await expect(topPage(page).getByText('支付成功')).toBeVisible()
  await tapAndPause(button(page, '返回'))

  await openPage(page, '/pages/vip/friend_recharge')
  // Takes the user herself out of the order. Her purse shows it at the end: she still has the 365
  // days from her own purchase and gains nothing from this one.
  await topPage(page).getByRole('checkbox', { name: /为自己充值/ }).click()
  const add = async (telephone: string) => {
    await fieldByPlaceholder(page, '请输入好友的Mivora手机号').fill(telephone)
    await button(page, '添加').click()
  }
  // The field expects the number without the country code that the stored telephone carries.
  const numberOf = ({ user }: typeof me) => user.telephone.replace('+86', '')
  await add(numberOf(me))
  // Of the five numbers added, three are refused, each with its own reason: her own, a repeated
  // one and one without an account. The count of two at the end shows that none of them slipped
  // in.
  await expectHint(page, '请勿添加自己')
  await add(numberOf(anna))
  await expect(topPage(page).getByText('好友1')).toBeVisible()
  await add(numberOf(anna))
  await expectHint(page, '请勿重复添加')
  await add(numberOf(without))
  await expectHint(page, '该用户未绑定Quorvel账号')
  await add(numberOf(ben))
  await expect(topPage(page).getByText('（已选2位）')).toBeVisible()
  // Each friend has a choice of memberships, in the order of adding, so the last one is Ben's.
  // Anna keeps the yearly one, which is why they end up with 30 and 365 days.
  await topPage(page).getByRole('radio', { name: /月度会员/ }).last().click()
  // The friends selected to get a membership are kept after a reload.
  await page.reload()
  await expect(topPage(page).getByText('（已选2位）')).toBeVisible()
  await expect(topPage(page).getByRole('radio', { name: /月度会员/ }).last()).toBeChecked()
  await topPage(page).getByRole('checkbox', { name: /会员服务协议/ }).check()
  // The yearly membership costs ¥99, as in the purchase above, which leaves ¥15 for Ben's month:
  // 99 + 15 = 114.
  await tapAndPause(button(page, '立即续费 ¥114'))
  await paymentMethod(page, '支付宝支付').click()
  await button(page, '立即支付').click()
  await cashierButton(page, '确认付款').click()
  await expectPage(page, 'pages/vip/recharge_completed')
  expect([(await readPurse(request, anna.user.id)).days, (await readPurse(request, ben.user.id)).days, (await readPurse(request, me.user.id)).days]).toEqual([365, 30, 365])

  await tapAndPause(button(page, '返回'))
  await openPage(page, '/pages/index/center')
  await expect(topPage(page).getByText('会员剩余365天')).toBeVisible()
  await expect(tabButton(page, '我的')).toBeVisible()
})

test('only the server decides whether an order is paid: after cancelling, a lost response, a delay, a missing payment app or a closed order', async ({ browser, request }) => {
  const me = await createPerson(request, '林夏', [], { points: 0 })
  const page = await openApp(browser, me, '/#/pages/vip/index')
  await topPage(page).getByRole('checkbox').check()
  await tapAndPause(topPage(page).getByRole('button', { name: /立即(?:开通|续费) ¥99/ }))
  await expect(paymentMethod(page, '支付宝支付')).toBeVisible()
  // After a reload, the payment sheet is gone and the page below is displayed again.
  await page.reload()
  await expectPage(page, 'pages/vip/index')
  // The reload cleared the agreement, so it is ticked again. `begin` doesn't tick it and relies on
  // it staying ticked whenever the test comes back to this page.
  await topPage(page).getByRole('checkbox').check()
  const begin = async (name: string) => {
    // Accepts both wordings, since the button says 开通 to a user without a membership and 续费 to one
    // who has it, as at the end of this test.
    await tapAndPause(topPage(page).getByRole('button', { name: /立即(?:开通|续费) ¥99/ }))
    await paymentMethod(page, name).click()
    await button(page, '立即支付').click()
  }
  await begin('支付宝支付')
  await cashierButton(page, '取消付款').click()
  await expectHint(page, '支付宝支付失败')
  await expect(topPage(page).getByText('支付失败')).toBeVisible()
  await tapAndPause(button(page, '返回'))

  // The order expires after half an hour, and a later payment is refunded.
  await begin('支付宝支付')
  await expect(cashierButton(page, '确认付款')).toBeVisible()
  // One minute beyond the limit. The cashier has to be visible first, so that the order was made
  // before the clock moves on.
  await devRequest(request, 'clock', { ms: 31 * 60_000 })
  await cashierButton(page, '确认付款').click()
  await expect(page.getByText('该订单已不能付款。已付的款项会原路退回。')).toBeVisible()
  await page.getByRole('button', { name: '知道了' }).click()
  await expectPage(page, 'pages/vip/index')

  await devRequest(request, 'missingApps', { apps: ['alipay'] })
  await begin('支付宝支付')
  // The payment sheet stays open after this failure. The next attempt therefore picks a method
  // directly instead of calling `begin`.
  await expectHint(page, '调起支付宝支付失败')
  await devRequest(request, 'missingApps', { apps: [] })

  // Returning from the payment page without paying is neither a success nor a failure, so another method can be
  // selected.
  await paymentMethod(page, '微信支付').click()
  await button(page, '立即支付').click()
  await cashierButton(page, '直接返回应用').click()
  await page.getByRole('button', { name: '知道了' }).click()
  await expectPage(page, 'pages/vip/index')
  // Four attempts so far: cancelled, too late, app missing, and returned without paying. None of
  // them may have added a day, not even the late one, where money was handed over.
  expect((await readPurse(request, me.user.id)).days).toBe(0)

  await begin('微信支付')
  await cashierButton(page, '付款，但应用收不到通知').click()
  // The cashier takes the money without telling the app, so the success shown here can't come from
  // the cashier's own report.
  await expect(topPage(page).getByText('支付成功')).toBeVisible()
  expect((await readPurse(request, me.user.id)).days).toBe(365)

  await devRequest(request, 'payChannels', { closed: ['alipay', 'wxpay', 'fastpay', 'jlAlipay'] })
  await page.goto('/#/pages/vip/index')
  await topPage(page).getByRole('checkbox').check()
  await tapAndPause(button(page, '立即续费 ¥99'))
  // Tapped without choosing a method, because the channels have just been closed.
  await button(page, '立即支付').click()
  await expectHint(page, '线上支付已关闭')
})

test('points buy diamonds once, even if the password is entered again', async ({ browser, request }) => {
  const me = await createPerson(request, '林夏', [], { points: 10 })
  const page = await openApp(browser, me)
  // Read instead of assumed to be 0, so that the final check measures just what this purchase
  // adds.
  const before = (await readPurse(request, me.user.id)).diamonds
  await openPage(page, '/pages/live/live_top_up')
  // Tapped before the agreement is ticked, which must end in a hint and not in the keypad.
  await button(page, '立即兑换0.2工分').click()
  await expectHint(page, '请阅读并同意充值协议和充值安全提示')
  await topPage(page).getByRole('checkbox').check()

  await button(page, '立即兑换0.2工分').click()
  // A tap beside the keypad doesn't reach the page below.
  await topPage(page).getByText('*请输入Quorvel二级密码').click()
  await typeDigits(page, '111111')
  await expectHint(page, '二级密码错误')

  // The purchase succeeds, but its response is lost.
  await devRequest(request, 'fault', { path: '/imUserGiftInfo/userRecharge', mode: 'lose' })
  // The fault is set after the wrong password, so that the refused attempt can't use it up. The
  // keypad has to be opened again because the wrong password ended that attempt.
  await button(page, '立即兑换0.2工分').click()
  await typeDigits(page, PAY_PASSWORD)
  await expectHint(page, '网络连接失败，请稍后重试')
  // Discards what the open page remembers. The question about the earlier purchase must therefore
  // rest on something that outlasts a reload.
  await page.reload()
  await openPage(page, '/pages/live/live_top_up')
  await topPage(page).getByRole('checkbox').check()
  await button(page, '立即兑换0.2工分').click()
  await typeDigits(page, PAY_PASSWORD)
  await expect(page.getByText('刚才那次已经成功，要再来一次吗？')).toBeVisible()
  // Declining buys nothing more, yet success is reported, because the first purchase did go
  // through.
  await page.getByRole('button', { name: '不用了' }).click()
  await expect(page.getByText('充值成功')).toBeVisible()
  // One purchase takes 0.21 from the 10 points and adds 10 diamonds. A second one would have left
  // 9.58 points and 20 more diamonds.
  expect(await readPurse(request, me.user.id)).toMatchObject({ diamonds: before + 10, points: '9.79' })
})

test('signing out during a payment closes the payment page, and a later payment is reported', async ({ browser, request }) => {
  const me = await createPerson(request, '林夏', [], { points: 0 })
  const page = await openApp(browser, me, '/#/pages/vip/index')
  await topPage(page).getByRole('checkbox').check()
  await tapAndPause(button(page, '立即开通 ¥99'))
  await paymentMethod(page, '微信支付').click()
  await button(page, '立即支付').click()
  await expect(cashierButton(page, '确认付款')).toBeVisible()
  const till = page.locator('iframe[title="收银台"]')
  // Read while the cashier is still open, because signing out removes the frame and the order is
  // needed again at the end.
  const order = new URL((await till.getAttribute('src'))!).searchParams.get('order')

  // Signs her out on the server and not through the page, so the app has to learn of it by itself,
  // with the cashier still open on top.
  await requestAs(request, me, 'get', '/user/logout')
  await page.getByRole('alertdialog', { name: '登录提示' }).getByRole('button').click()
  await expect(till).toBeHidden()
  await button(page, '登录').click()
  // Signs in as the same user, since the payment made afterwards belongs to her order.
  await submitSignInForm(page, me.user.telephone)
  await expectPage(page, 'pages/index/index')
  // Pays the old order from outside, with no payment page open. The message then has to appear on
  // the start page, where she happens to be.
  await devRequest(request, 'charge', { order, way: 'pay' })
  await expectHint(page, '支付成功')
})
