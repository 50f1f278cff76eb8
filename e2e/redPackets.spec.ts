import { DAY_MS } from '../src/common/time/time'
import { PAY_PASSWORD, type } from './paying'
import { appOf, ask, button, dev, field, follow, hint, newPerson, onPage, onTop, open } from './people'
import { expect, test } from './test'

test('a red packet goes to the quick ones of a group, also when its answer was lost', async ({ browser, request }) => {
  // Five people want five apps.
  test.setTimeout(180_000)
  const [anna, ben, carl] = [await newPerson(request, '安娜', [], { points: 100 }), await newPerson(request, '贝宁', [], { points: 0 }), await newPerson(request, '卡尔', [], { points: 0 })]
  const poor = await newPerson(request, '陈默')
  const owner = await newPerson(request, '群主', [anna, ben, carl, poor].map(({ user }) => user.id), { points: 100 })
  const group = await ask(request, owner, 'POST', '/group', { name: '发红包', idList: [anna, ben, carl, poor].map(({ user }) => user.id) })
  const chat = `/#/pages/dialog/index?id=${group}&action=3`

  const page = await appOf(browser, anna, chat)
  await button(page, '更多').click()
  await follow(button(page, '工分红包'))
  await expect(onTop(page).getByText('本群共 5人')).toBeVisible()
  await field(page, '填写红包个数').fill('6')
  await field(page, '0.00').fill('10')
  await button(page, '发红包').click()
  await hint(page, '红包个数不可超过5个')
  await field(page, '填写红包个数').fill('2')

  // It is paid for, and the app closed before it hears so: it appears with the next start.
  await dev(request, 'fault', { path: '/redPacket/sendRedPacket', mode: 'lose' })
  await button(page, '发红包').click()
  await type(page, PAY_PASSWORD)
  await hint(page, '网络连接失败，请稍后重试')
  await page.goto(`/?again${chat.slice(1)}`)
  await expect(onTop(page).getByRole('button', { name: /恭喜发财/ })).toHaveCount(1)
  expect((await dev(request, `purse?userId=${anna.user.id}`)).points).toBe('89.90')

  const ofPoor = await appOf(browser, poor, chat)
  await onTop(ofPoor).getByRole('button', { name: /恭喜发财/ }).click()
  await onPage(ofPoor, 'pages/welfare/kvt_user_box')

  for (const [person, seen] of [[ben, '贝宁领取了你的红包'], [carl, '卡尔领取了你的红包, 你的红包已被领完']] as const) {
    const other = await appOf(browser, person, chat)
    await onTop(other).getByRole('button', { name: /恭喜发财/ }).click()
    if (person === ben) {
      await dev(request, 'fault', { path: '/redPacket/getRedPacket', mode: 'drop' })
      await button(other, '打开红包').click()
      await hint(other, '网络连接失败，请稍后重试')
      await expect(button(other, '打开红包')).not.toHaveClass(/turning/)
    }
    await button(other, '打开红包').click()
    await onPage(other, 'pages/red_envelope/rob_details')
    await expect(onTop(other).getByText('工分将在领取之后24小时转入')).toBeVisible()
    await expect(onTop(page).getByRole('button', { name: seen, exact: true })).toBeVisible()
    await expect(onTop(other).getByText('手气最佳')).toHaveCount(person === carl ? 1 : 0)
  }
  const late = await appOf(browser, owner, chat)
  await onTop(late).getByRole('button', { name: /恭喜发财/ }).click()
  await expect(onTop(late).getByText('手慢了，红包派完了')).toBeVisible()
  await follow(button(late, '看看大家的手气'))
  await expect(onTop(late).getByText(/^2个红包，.+被抢光$/)).toBeVisible()

  await dev(request, 'clock', { ms: DAY_MS + 1000 })
  const [first, second] = await Promise.all([ben, carl].map(({ user }) => dev(request, `purse?userId=${user.id}`)))
  expect((Number(first.points) + Number(second.points)).toFixed(2)).toBe('10.00')
})

test('a packet whose message finds no room on the phone is paid for once', async ({ browser, request }) => {
  const me = await newPerson(request, '安娜', [], { points: 100 })
  const owner = await newPerson(request, '群主', [me.user.id])
  const group = await ask(request, owner, 'POST', '/group', { name: '发红包', idList: [me.user.id] })
  const page = await appOf(browser, me, `/#/pages/dialog/index?id=${group}&action=3`)
  await button(page, '更多').click()
  await follow(button(page, '工分红包'))
  await field(page, '填写红包个数').fill('1')
  await field(page, '0.00').fill('10')
  // The database takes everything but this message, once.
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
  await type(page, PAY_PASSWORD)
  await hint(page, '操作没有成功，请重试')
  await button(page, '发红包').click()
  await onPage(page, 'pages/dialog/index')
  await expect(onTop(page).getByRole('button', { name: /恭喜发财/ })).toHaveCount(1)
  expect((await dev(request, `purse?userId=${me.user.id}`)).points).toBe('89.90')
})

test('points buy a coupon, and the logs tell of it month by month', async ({ browser, request }) => {
  const me = await newPerson(request, '林夏', [], { points: 30 })
  const page = await appOf(browser, me, '/#/pages/gongfen_mall/index')
  const exchange = async (name: string) => {
    await follow(onTop(page).getByRole('button', { name }))
    await button(page, '立即兑换').click()
    await type(page, PAY_PASSWORD)
  }
  await follow(onTop(page).getByRole('button', { name: /机票服务券/ }))
  await expect(onTop(page).getByText('数量不足')).toBeVisible()
  await follow(button(page, '返回'))
  await dev(request, 'fault', { path: '/coupon/exchangeCoupon', mode: 'lose' })
  await exchange('火车票5元代金券')
  await hint(page, '网络连接失败，请稍后重试')
  await dev(request, 'clock', { ms: 20 * 60_000 })
  await button(page, '立即兑换').click()
  await type(page, PAY_PASSWORD)
  await expect(onTop(page).getByText('兑换成功')).toBeVisible()
  await follow(button(page, '返回'))
  await expect(onTop(page).getByText('9.8', { exact: true })).toBeVisible()
  await exchange('火车票20元代金券')
  await hint(page, '工分不足')
  expect((await dev(request, `purse?userId=${me.user.id}`)).points).toBe('9.80')
  await follow(button(page, '返回'))

  await follow(button(page, '我的优惠券'))
  await expect(onTop(page).getByText('新券')).toHaveCount(1)
  await follow(button(page, '返回'))
  await follow(button(page, '兑换记录'))
  await onTop(page).getByRole('tab', { name: '工分商城' }).click()
  await follow(onTop(page).getByRole('button', { name: /火车票5元代金券.*-20\.20/ }))
  await expect(onTop(page).getByText('兑换成功')).toBeVisible()
  await follow(button(page, '返回'))
  await expect(onTop(page).getByRole('tab', { name: '工分商城' })).toHaveAttribute('aria-selected', 'true')
  await onTop(page).getByRole('tab', { name: '发红包' }).click()
  await expect(onTop(page).getByText('还没有工分记录')).toBeVisible()
  await open(page, '/pages/gongfen_mall/transaction_record')
  await expect(onTop(page).getByText('还没有交易记录')).toBeVisible()
})
