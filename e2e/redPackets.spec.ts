import { DAY_MS } from '../src/common/time/time'
import { PAY_PASSWORD, typeDigits } from './payments'
import { button, createPerson, devRequest, expectHint, expectPage, fieldByPlaceholder, openApp, openPage, requestAs, tapAndPause, topPage } from './people'
import { expect, test } from './test'

test('a red packet goes to the fastest members of a group, even if a response was lost', async ({ browser, request }) => {
  // The test takes longer, because five people need five browsers.
  test.setTimeout(180_000)
  const [anna, ben, carl] = [await createPerson(request, '安娜', [], { points: 100 }), await createPerson(request, '贝宁', [], { points: 0 }), await createPerson(request, '卡尔', [], { points: 0 })]
  const poor = await createPerson(request, '陈默')
  const owner = await createPerson(request, '群主', [anna, ben, carl, poor].map(({ user }) => user.id), { points: 100 })
  const group = await requestAs(request, owner, 'POST', '/group', { name: '发红包', idList: [anna, ben, carl, poor].map(({ user }) => user.id) })
  const chat = `/#/pages/dialog/index?id=${group}&action=3`

  const page = await openApp(browser, anna, chat)
  await button(page, '更多').click()
  await tapAndPause(button(page, '工分红包'))
  await expect(topPage(page).getByText('本群共 5人')).toBeVisible()
  await fieldByPlaceholder(page, '填写红包个数').fill('6')
  await fieldByPlaceholder(page, '0.00').fill('10')
  await button(page, '发红包').click()
  await expectHint(page, '红包个数不可超过5个')
  await fieldByPlaceholder(page, '填写红包个数').fill('2')

  // The red packet is paid, but the app closes before the response arrives. Its message appears after the next start.
  await devRequest(request, 'fault', { path: '/redPacket/sendRedPacket', mode: 'lose' })
  await button(page, '发红包').click()
  await typeDigits(page, PAY_PASSWORD)
  await expectHint(page, '网络连接失败，请稍后重试')
  await page.goto(`/?again${chat.slice(1)}`)
  await expect(topPage(page).getByRole('button', { name: /恭喜发财/ })).toHaveCount(1)
  expect((await devRequest(request, `purse?userId=${anna.user.id}`)).points).toBe('89.90')

  const ofPoor = await openApp(browser, poor, chat)
  await topPage(ofPoor).getByRole('button', { name: /恭喜发财/ }).click()
  await expectPage(ofPoor, 'pages/welfare/kvt_user_box')

  for (const [person, seen] of [[ben, '贝宁领取了你的红包'], [carl, '卡尔领取了你的红包, 你的红包已被领完']] as const) {
    const other = await openApp(browser, person, chat)
    await topPage(other).getByRole('button', { name: /恭喜发财/ }).click()
    if (person === ben) {
      await devRequest(request, 'fault', { path: '/redPacket/getRedPacket', mode: 'drop' })
      await button(other, '打开红包').click()
      await expectHint(other, '网络连接失败，请稍后重试')
      await expect(button(other, '打开红包')).not.toHaveClass(/turning/)
    }
    await button(other, '打开红包').click()
    await expectPage(other, 'pages/red_envelope/rob_details')
    await expect(topPage(other).getByText('工分将在领取之后24小时转入')).toBeVisible()
    await expect(topPage(page).getByRole('button', { name: seen, exact: true })).toBeVisible()
    await expect(topPage(other).getByText('手气最佳')).toHaveCount(person === carl ? 1 : 0)
  }
  const late = await openApp(browser, owner, chat)
  await topPage(late).getByRole('button', { name: /恭喜发财/ }).click()
  await expect(topPage(late).getByText('手慢了，红包派完了')).toBeVisible()
  await tapAndPause(button(late, '看看大家的手气'))
  await expect(topPage(late).getByText(/^2个红包，.+被抢光$/)).toBeVisible()

  await devRequest(request, 'clock', { ms: DAY_MS + 1000 })
  const [first, second] = await Promise.all([ben, carl].map(({ user }) => devRequest(request, `purse?userId=${user.id}`)))
  expect((Number(first.points) + Number(second.points)).toFixed(2)).toBe('10.00')
})

test('a red packet whose message can\'t be saved on the phone is paid once', async ({ browser, request }) => {
  const me = await createPerson(request, '安娜', [], { points: 100 })
  const owner = await createPerson(request, '群主', [me.user.id])
  const group = await requestAs(request, owner, 'POST', '/group', { name: '发红包', idList: [me.user.id] })
  const page = await openApp(browser, me, `/#/pages/dialog/index?id=${group}&action=3`)
  await button(page, '更多').click()
  await tapAndPause(button(page, '工分红包'))
  await fieldByPlaceholder(page, '填写红包个数').fill('1')
  await fieldByPlaceholder(page, '0.00').fill('10')
  // The phone's database refuses once to insert the message with the red packet.
  await page.evaluate(() => {
    const { postMessage } = Worker.prototype
    Worker.prototype.postMessage = function (this: Worker, ...given: [any]) {
      const said = JSON.stringify(given[0])
      if (/red packet \d/.test(said) && /insert/i.test(said)) {
        Worker.prototype.postMessage = postMessage
        throw new Error('full')
      }
      postMessage.apply(this, given)
    }
  })
  await button(page, '发红包').click()
  await typeDigits(page, PAY_PASSWORD)
  await expectHint(page, '操作没有成功，请重试')
  await button(page, '发红包').click()
  await expectPage(page, 'pages/dialog/index')
  await expect(topPage(page).getByRole('button', { name: /恭喜发财/ })).toHaveCount(1)
  expect((await devRequest(request, `purse?userId=${me.user.id}`)).points).toBe('89.90')
})

test('points buy a coupon, and the logs list the payments by month', async ({ browser, request }) => {
  const me = await createPerson(request, '林夏', [], { points: 30 })
  const page = await openApp(browser, me, '/#/pages/gongfen_mall/index')
  const exchange = async (name: string) => {
    await tapAndPause(topPage(page).getByRole('button', { name }))
    await button(page, '立即兑换').click()
    await typeDigits(page, PAY_PASSWORD)
  }
  await tapAndPause(topPage(page).getByRole('button', { name: /机票服务券/ }))
  await expect(topPage(page).getByText('数量不足')).toBeVisible()
  await tapAndPause(button(page, '返回'))
  await devRequest(request, 'fault', { path: '/coupon/exchangeCoupon', mode: 'lose' })
  await exchange('火车票5元代金券')
  await expectHint(page, '网络连接失败，请稍后重试')
  await devRequest(request, 'clock', { ms: 20 * 60_000 })
  await button(page, '立即兑换').click()
  await typeDigits(page, PAY_PASSWORD)
  await expect(topPage(page).getByText('兑换成功')).toBeVisible()
  await tapAndPause(button(page, '返回'))
  await expect(topPage(page).getByText('9.8', { exact: true })).toBeVisible()
  await exchange('火车票20元代金券')
  await expectHint(page, '工分不足')
  expect((await devRequest(request, `purse?userId=${me.user.id}`)).points).toBe('9.80')
  await tapAndPause(button(page, '返回'))

  await tapAndPause(button(page, '我的优惠券'))
  await expect(topPage(page).getByText('新券')).toHaveCount(1)
  await tapAndPause(button(page, '返回'))
  await tapAndPause(button(page, '兑换记录'))
  await topPage(page).getByRole('tab', { name: '工分商城' }).click()
  await tapAndPause(topPage(page).getByRole('button', { name: /火车票5元代金券.*-20\.20/ }))
  await expect(topPage(page).getByText('兑换成功')).toBeVisible()
  await tapAndPause(button(page, '返回'))
  await expect(topPage(page).getByRole('tab', { name: '工分商城' })).toHaveAttribute('aria-selected', 'true')
  await topPage(page).getByRole('tab', { name: '发红包' }).click()
  await expect(topPage(page).getByText('还没有工分记录')).toBeVisible()
  await openPage(page, '/pages/gongfen_mall/transaction_record')
  await expect(topPage(page).getByText('还没有交易记录')).toBeVisible()
})
