import type { APIRequestContext, Page } from '@playwright/test'
import type { Person } from './people'
import type { FrequentPassenger, TrainListing } from '@/wire/trains'
import { DAY_MS } from '../src/common/time/time'
import { payWithMoney } from './payments'
import { button, createPerson, devRequest, expectHint, expectPage, fieldByPlaceholder, openApp, openPage, requestAs, simulatePhoneEvent, tapAndPause, topPage } from './people'
import { expect, test } from './test'

const expectText = (page: Page, text: string | RegExp) => expect(topPage(page).getByText(text).first()).toBeVisible()
const trainRows = (page: Page) => topPage(page).locator('main button.train')

/** A day in China's time, as the railway formats it */
async function formatDayFromNow(request: APIRequestContext, days: number): Promise<string> {
  return new Date(await devRequest<number>(request, 'clock') + 8 * 3600_000 + days * DAY_MS).toISOString().slice(0, 10)
}

/**
 * Starts at 7:30 in China, when most time zones still have the day before. Days calculated in a wrong time zone fail
 * the test.
 */
async function startInTheMorning(request: APIRequestContext) {
  const sinceMidnight = (await devRequest<number>(request, 'clock') + 8 * 3600_000) % DAY_MS
  await devRequest(request, 'clock', { ms: (7.5 * 3600_000 - sinceMidnight + DAY_MS) % DAY_MS })
}

const linkAccount = ({ user }: Person, request: APIRequestContext, passengers: string[]) =>
  devRequest<FrequentPassenger[]>(request, 'trains/link', { uid: user.id, passengers })

/** Creates an order with its tickets directly on the server */
async function bookTickets(request: APIRequestContext, me: Person, passengers: FrequentPassenger[]) {
  const query = new URLSearchParams({ fromStation: '上海', toStation: '北京', fromDate: await formatDayFromNow(request, 9), trainType: 'G' })
  const found: TrainListing[] = await requestAs(request, me, 'GET', `/qnlt/train/queryLeftTicket?${query}`)
  const train = found.find(({ Seats: [first] }) => first.leftTicketNum > 20)!
  const orderNo: string = await requestAs(request, me, 'POST', '/qnlt/train/createTrainOrder', {
    ...train,
    isReturnParam: 0,
    contactName: me.user.name,
    contactMobile: '13800000000',
    isChooseSeats: false,
    seatType: 4,
    passengerIds: passengers.map(({ id }) => id),
    chooseSeats: '',
    chooseSleeper: '000',
  })
  const order = () => requestAs(request, me, 'GET', `/qnlt/train/getOrderDetail?orderNo=${orderNo}`)
  await devRequest(request, 'clock', { ms: 3000 })
  const { customerOrderNo, totalAmount } = await order()
  const info = await requestAs(request, me, 'POST', '/aliPay/createPayOrder', { paymentType: 'alipay', mvrxOrderNo: customerOrderNo, orderNo, payAmount: Number(totalAmount), orderType: 1 })
  await devRequest(request, 'charge', { order: new URLSearchParams(info).get('order'), way: 'pay' })
  await devRequest(request, 'clock', { ms: 3000 })
  expect((await order()).orderStatus).toBe(8)
  return orderNo
}

test('two passengers book a train with seats and pay, and another browser displays the order', async ({ browser, request }) => {
  test.slow()
  await startInTheMorning(request)
  const me = await createPerson(request, '林夏')
  const page = await openApp(browser, me)
  await openPage(page, '/pages/ticket/index')

  await tapAndPause(button(page, '北京'))
  await fieldByPlaceholder(page, '请输入(北京市/北京站)').fill('杭州站')
  await expect(topPage(page).locator('mark').first()).toHaveText('杭州')
  await tapAndPause(button(page, '杭州东'))
  await expectPage(page, 'pages/ticket/index')
  await button(page, '交换出发地和目的地').click()
  await topPage(page).getByRole('button', { name: '今天' }).click()
  const tomorrow = await formatDayFromNow(request, 1)
  await expect(topPage(page).getByRole('dialog').getByRole('button', { name: await formatDayFromNow(request, 15), exact: true })).toBeDisabled()
  await topPage(page).getByRole('button', { name: tomorrow, exact: true }).click()
  await expectText(page, '明天')
  await tapAndPause(button(page, '搜索'))
  await expectPage(page, 'pages/ticket/list')
  await expect(trainRows(page).first()).toContainText('杭州东')
  await expect(topPage(page).getByRole('button', { name: /明天/ })).toHaveAttribute('aria-pressed', 'true')

  await tapAndPause(trainRows(page).filter({ hasText: /二等座\s*有票/ }).first())
  const order = button(page, '提交订单')
  await order.click()
  await expectHint(page, '请选择乘客')
  await tapAndPause(button(page, '添加乘客(成人)'))
  await tapAndPause(topPage(page).getByRole('button', { name: /立即登录/ }))
  await button(page, '登录12306').click()
  await expectHint(page, '请先同意《12306账号授权及预定协议》')
  await topPage(page).getByRole('checkbox').click()
  await fieldByPlaceholder(page, '12306用户名/手机号/邮箱').fill('linxia')
  await fieldByPlaceholder(page, '请输入12306密码').fill('abcd1234')
  await button(page, '登录12306').click()
  await expectText(page, 'linxia')

  const add = async (name: string, cardNo: string, mobile: string) => {
    await tapAndPause(button(page, '新增乘客'))
    await fieldByPlaceholder(page, '与乘客证件姓名一致').fill(name)
    await fieldByPlaceholder(page, '与乘客证件号码一致').fill(cardNo)
    await fieldByPlaceholder(page, '乘客本人手机号').fill(mobile)
    await button(page, '确定').click()
  }
  await add('林夏', '330106199003071234', me.user.telephone.replace('+86', ''))
  await expectText(page, '330106199003071234')
  await add('安娜', '33010619910307123X', '13911112222')
  await expectPage(page, 'pages/ticket/code')
  const [{ code }] = (await devRequest(request, 'trains')).checks
  await expectText(page, `请通过短信发送${code}至12306`)
  await devRequest(request, 'trains/sms', { code })
  await simulatePhoneEvent(page, 'back')
  await button(page, '确定').click()
  await expectPage(page, 'pages/ticket/users')
  await topPage(page).getByRole('checkbox', { name: /林夏/ }).click()
  await topPage(page).getByRole('checkbox', { name: /安娜/ }).click()
  await tapAndPause(button(page, '确认(已选2/9人)'))

  await order.click()
  await expectHint(page, '请选择席别')
  await topPage(page).getByRole('radio', { name: /二等座/ }).click()
  await order.click()
  await expectHint(page, '请选择座位')
  await button(page, '1A').click()
  await button(page, '2F').click()
  await order.click()
  await expectHint(page, '请填写联系人')
  await fieldByPlaceholder(page, '请填写联系人').fill('林夏')
  await order.click()
  await expectHint(page, '请填写联系电话')
  const telephone = fieldByPlaceholder(page, '用于接收订单信息')
  await telephone.fill('13800000000')
  // A keyboard on Android halves the window. The bar with the total must not cover the field then.
  await telephone.evaluate(field => field.scrollIntoView({ block: 'end' }))
  await page.setViewportSize({ width: 390, height: 480 })
  await expect.poll(() => telephone.evaluate((field) => {
    const { x, y, height } = field.getBoundingClientRect()
    return field.contains(document.elementFromPoint(x + 1, y + height - 2))
  })).toBe(true)
  await page.setViewportSize({ width: 390, height: 844 })
  await devRequest(request, 'fault', { path: '/qnlt/train/createTrainOrder', mode: 'lose' })
  await order.click()
  await expectHint(page, '网络连接失败，请稍后重试')
  await order.click()
  await expectText(page, '乘客：林夏,安娜')
  // The back key can't close the booking page while the new order is being processed.
  await simulatePhoneEvent(page, 'back')
  await expectPage(page, 'pages/ticket/detail')
  await expectText(page, /09分\d\d秒/)
  await expectText(page, '02车01A号')

  const other = await openApp(browser, me)
  await openPage(other, '/pages/ticket/order_list')
  await tapAndPause(topPage(other).getByRole('button', { name: /杭州东/ }).first())
  await expectText(other, '待支付')
  await button(page, '立即支付').click()
  await payWithMoney(page)
  for (const one of [page, other])
    await expectText(one, '已为您订票成功')
})

test('a ticket is changed with a price difference, and refunded', async ({ browser, request }) => {
  test.slow()
  const me = await createPerson(request, '林夏')
  const orderNo = await bookTickets(request, me, await linkAccount(me, request, ['林夏', '安娜']))
  const page = await openApp(browser, me)
  await openPage(page, `/pages/ticket/newDetail?orderNo=${orderNo}`)
  await tapAndPause(button(page, '改签').first())
  await tapAndPause(button(page, '搜索可改签车次'))
  await expectText(page, '选择改签车次')
  const { trainCode } = await requestAs(request, me, 'GET', `/qnlt/train/getOrderDetail?orderNo=${orderNo}`)
  await tapAndPause(trainRows(page).filter({ hasText: 'G', hasNotText: trainCode }).first())
  await topPage(page).getByRole('radio', { name: /一等座|商务座/, disabled: false }).first().click()
  await button(page, '1F').click()
  await button(page, '提交改签').click()
  await expectText(page, '改签待确认')
  await button(page, '立即改签').click()
  await payWithMoney(page)
  await expectText(page, '您已改签成功')
  await expectText(page, '已改签')
  await expect(button(page, '改签')).toHaveCount(1)

  await tapAndPause(topPage(page).getByRole('region', { name: '改签票' }).getByRole('button', { name: '退票' }))
  await expect(topPage(page).getByRole('checkbox', { name: /林夏/ })).toBeChecked()
  await button(page, '确认退票').click()
  await page.getByRole('button', { name: '确定', exact: true }).click()
  await expectText(page, '退票核验')
  await expectPage(page, 'pages/ticket/detail')
  await expect(topPage(page).getByRole('region', { name: '改签票' })).toContainText('已退票')
})

test('a round trip is one order, and each ticket can be refunded separately', async ({ browser, request }) => {
  test.slow()
  const me = await createPerson(request, '林夏')
  await linkAccount(me, request, ['林夏', '安娜'])
  const page = await openApp(browser, me)
  await openPage(page, `/pages/ticket/returnList?start=上海&end=北京&startDate=${await formatDayFromNow(request, 3)}&endDate=${await formatDayFromNow(request, 5)}&isTrain=true`)
  for (const name of ['去程', '返程']) {
    const way = topPage(page).getByRole('region', { name })
    await way.locator('button.train', { hasText: /二等座\s*有票/ }).first().click()
  }
  await tapAndPause(button(page, '下一步'))
  for (const name of ['去程', '返程'])
    await topPage(page).getByRole('region', { name }).getByRole('radio', { name: /二等座/ }).click()
  await tapAndPause(button(page, '添加乘客(成人)'))
  for (const name of [/林夏/, /安娜/])
    await topPage(page).getByRole('checkbox', { name }).click()
  // A passenger who is changed to a child is deselected, because the tickets are for adults.
  await tapAndPause(button(page, '编辑安娜'))
  await topPage(page).getByRole('radio', { name: '儿童票' }).click()
  await button(page, '确定').click()
  await tapAndPause(button(page, '确认(已选1/9人)'))
  await button(page, '1A').first().click()
  await button(page, '1F').last().click()
  await fieldByPlaceholder(page, '请填写联系人').fill('林夏')
  await fieldByPlaceholder(page, '用于接收订单信息').fill('13800000000')
  // An order whose response was lost and that has been cancelled isn't reused.
  await devRequest(request, 'fault', { path: '/qnlt/train/createTrainOrder', mode: 'lose' })
  await button(page, '提交订单').click()
  await expectHint(page, '网络连接失败，请稍后重试')
  const { records: [{ orderNo }] } = await requestAs(request, me, 'GET', '/qnlt/train/getOrderList?currentPage=1&size=20&type=0')
  // The changed contact makes this a new order, which is refused while the first one is unpaid.
  await fieldByPlaceholder(page, '用于接收订单信息').fill('13800000001')
  await button(page, '提交订单').click()
  await tapAndPause(page.getByRole('button', { name: '查看订单' }))
  await expectText(page, '待支付')
  await simulatePhoneEvent(page, 'back')
  await requestAs(request, me, 'POST', '/qnlt/train/cancelOrder', { orderNo })
  const total = (await topPage(page).getByRole('button', { name: /总额/ }).locator('b').textContent())!
  await button(page, '提交订单').click()
  await expectPage(page, 'pages/ticket/detailReturn')
  await expect(topPage(page)).toContainText(total)
  await button(page, '立即支付').click()
  await payWithMoney(page)
  await expectText(page, '已为您订票成功')
  const [out, back] = ['去程', '返程'].map(name => topPage(page).getByRole('region', { name }))
  await back.getByRole('button', { name: '退票' }).click()
  await page.getByRole('button', { name: '确定', exact: true }).click()
  await expect(back).toContainText('已退票')
  await expect(out).toContainText('出票成功')
})

test('an order page that was in the background updates when the user returns', async ({ browser, request }) => {
  const me = await createPerson(request, '林夏')
  const orderNo = await bookTickets(request, me, await linkAccount(me, request, ['林夏']))
  const page = await openApp(browser, me)
  await openPage(page, `/pages/ticket/detail?orderNo=${orderNo}`)
  await expectText(page, '出票成功')
  await simulatePhoneEvent(page, 'hide')
  const { customerOrderNo, trainTickets: [{ passengerId }] } = await requestAs(request, me, 'GET', `/qnlt/train/getOrderDetail?orderNo=${orderNo}`)
  await page.context().setOffline(true)
  await requestAs(request, me, 'POST', '/qnlt/train/applyRefundTicket', { mvrxOrderSn: customerOrderNo, passengerIds: [passengerId] })
  await devRequest(request, 'clock', { ms: 20_000 })
  await page.context().setOffline(false)
  await simulatePhoneEvent(page, 'show')
  await expectText(page, '已退票')
})
