import type { APIRequestContext, Page } from '@playwright/test'
import type { Person } from './people'
import type { FrequentPassenger, TrainListing } from '@/wire/trains'
import { DAY_MS } from '../src/common/time/time'
import { payMoney } from './paying'
import { appOf, ask, button, dev, field, follow, hint, newPerson, onPage, onTop, open, panel } from './people'
import { expect, test } from './test'

const said = (page: Page, text: string | RegExp) => expect(onTop(page).getByText(text).first()).toBeVisible()
const trains = (page: Page) => onTop(page).locator('main button.train')

/** The railway's day, as it writes it */
async function dayAfter(request: APIRequestContext, days: number): Promise<string> {
  return new Date(await dev<number>(request, 'clock') + 8 * 3600_000 + days * DAY_MS).toISOString().slice(0, 10)
}

/** At half past seven it is still yesterday in most of the world: a day that is reckoned there shows. */
async function beginInTheMorning(request: APIRequestContext) {
  const sinceMidnight = (await dev<number>(request, 'clock') + 8 * 3600_000) % DAY_MS
  await dev(request, 'clock', { ms: (7.5 * 3600_000 - sinceMidnight + DAY_MS) % DAY_MS })
}

const link = ({ user }: Person, request: APIRequestContext, passengers: string[]) =>
  dev<FrequentPassenger[]>(request, 'trains/link', { uid: user.id, passengers })

/** An order with its tickets, without the way through the pages */
async function booked(request: APIRequestContext, me: Person, passengers: FrequentPassenger[]) {
  const query = new URLSearchParams({ fromStation: '上海', toStation: '北京', fromDate: await dayAfter(request, 9), trainType: 'G' })
  const found: TrainListing[] = await ask(request, me, 'GET', `/qnlt/train/queryLeftTicket?${query}`)
  const train = found.find(({ Seats: [first] }) => first.leftTicketNum > 20)!
  const orderNo: string = await ask(request, me, 'POST', '/qnlt/train/createTrainOrder', {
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
  const order = () => ask(request, me, 'GET', `/qnlt/train/getOrderDetail?orderNo=${orderNo}`)
  await dev(request, 'clock', { ms: 3000 })
  const { customerOrderNo, totalAmount } = await order()
  const info = await ask(request, me, 'POST', '/aliPay/createPayOrder', { paymentType: 'alipay', mvrxOrderNo: customerOrderNo, orderNo, payAmount: Number(totalAmount), orderType: 1 })
  await dev(request, 'charge', { order: new URLSearchParams(info).get('order'), way: 'pay' })
  await dev(request, 'clock', { ms: 3000 })
  expect((await order()).orderStatus).toBe(8)
  return orderNo
}

test('two travel: station, day, passengers, seats, payment, and the other browser knows', async ({ browser, request }) => {
  test.slow()
  await beginInTheMorning(request)
  const me = await newPerson(request, '林夏')
  const page = await appOf(browser, me)
  await open(page, '/pages/ticket/index')

  await follow(button(page, '北京'))
  await field(page, '请输入(北京市/北京站)').fill('杭州站')
  await expect(onTop(page).locator('mark').first()).toHaveText('杭州')
  await follow(button(page, '杭州东'))
  await onPage(page, 'pages/ticket/index')
  await button(page, '交换出发地和目的地').click()
  await onTop(page).getByRole('button', { name: '今天' }).click()
  const tomorrow = await dayAfter(request, 1)
  await expect(onTop(page).getByRole('dialog').getByRole('button', { name: await dayAfter(request, 15), exact: true })).toBeDisabled()
  await onTop(page).getByRole('button', { name: tomorrow, exact: true }).click()
  await said(page, '明天')
  await follow(button(page, '搜索'))
  await onPage(page, 'pages/ticket/list')
  await expect(trains(page).first()).toContainText('杭州东')
  await expect(onTop(page).getByRole('button', { name: /明天/ })).toHaveAttribute('aria-pressed', 'true')

  await follow(trains(page).filter({ hasText: /二等座\s*有票/ }).first())
  const order = button(page, '提交订单')
  await order.click()
  await hint(page, '请选择乘客')
  await follow(button(page, '添加乘客(成人)'))
  await follow(onTop(page).getByRole('button', { name: /立即登录/ }))
  await button(page, '登录12306').click()
  await hint(page, '请先同意《12306账号授权及预定协议》')
  await onTop(page).getByRole('checkbox').click()
  await field(page, '12306用户名/手机号/邮箱').fill('linxia')
  await field(page, '请输入12306密码').fill('abcd1234')
  await button(page, '登录12306').click()
  await said(page, 'linxia')

  const add = async (name: string, cardNo: string, mobile: string) => {
    await follow(button(page, '新增乘客'))
    await field(page, '与乘客证件姓名一致').fill(name)
    await field(page, '与乘客证件号码一致').fill(cardNo)
    await field(page, '乘客本人手机号').fill(mobile)
    await button(page, '确定').click()
  }
  await add('林夏', '330106199003071234', me.user.telephone.replace('+86', ''))
  await said(page, '330106199003071234')
  await add('安娜', '33010619910307123X', '13911112222')
  await onPage(page, 'pages/ticket/code')
  const [{ code }] = (await dev(request, 'trains')).checks
  await said(page, `请通过短信发送${code}至12306`)
  await dev(request, 'trains/sms', { code })
  await panel(page, 'back')
  await button(page, '确定').click()
  await onPage(page, 'pages/ticket/users')
  await onTop(page).getByRole('checkbox', { name: /林夏/ }).click()
  await onTop(page).getByRole('checkbox', { name: /安娜/ }).click()
  await follow(button(page, '确认(已选2/9人)'))

  await order.click()
  await hint(page, '请选择席别')
  await onTop(page).getByRole('radio', { name: /二等座/ }).click()
  await order.click()
  await hint(page, '请选择座位')
  await button(page, '1A').click()
  await button(page, '2F').click()
  await order.click()
  await hint(page, '请填写联系人')
  await field(page, '请填写联系人').fill('林夏')
  await order.click()
  await hint(page, '请填写联系电话')
  await field(page, '用于接收订单信息').fill('13800000000')
  await dev(request, 'fault', { path: '/qnlt/train/createTrainOrder', mode: 'lose' })
  await order.click()
  await hint(page, '网络连接失败，请稍后重试')
  await order.click()
  await said(page, '乘客：林夏,安娜')
  // Nobody walks past what he has just booked.
  await panel(page, 'back')
  await onPage(page, 'pages/ticket/detail')
  await said(page, /09分\d\d秒/)
  await said(page, '02车01A号')

  const other = await appOf(browser, me)
  await open(other, '/pages/ticket/order_list')
  await follow(onTop(other).getByRole('button', { name: /杭州东/ }).first())
  await said(other, '待支付')
  await button(page, '立即支付').click()
  await payMoney(page)
  for (const one of [page, other])
    await said(one, '已为您订票成功')
})

test('a ticket is changed for its difference, and given back', async ({ browser, request }) => {
  test.slow()
  const me = await newPerson(request, '林夏')
  const orderNo = await booked(request, me, await link(me, request, ['林夏', '安娜']))
  const page = await appOf(browser, me)
  await open(page, `/pages/ticket/newDetail?orderNo=${orderNo}`)
  await follow(button(page, '改签').first())
  await follow(button(page, '搜索可改签车次'))
  await said(page, '选择改签车次')
  const { trainCode } = await ask(request, me, 'GET', `/qnlt/train/getOrderDetail?orderNo=${orderNo}`)
  await follow(trains(page).filter({ hasText: 'G', hasNotText: trainCode }).first())
  await onTop(page).getByRole('radio', { name: /一等座|商务座/, disabled: false }).first().click()
  await button(page, '1F').click()
  await button(page, '提交改签').click()
  await said(page, '改签待确认')
  await button(page, '立即改签').click()
  await payMoney(page)
  await said(page, '您已改签成功')
  await said(page, '已改签')
  await expect(button(page, '改签')).toHaveCount(1)

  await follow(onTop(page).getByRole('region', { name: '改签票' }).getByRole('button', { name: '退票' }))
  await expect(onTop(page).getByRole('checkbox', { name: /林夏/ })).toBeChecked()
  await button(page, '确认退票').click()
  await page.getByRole('button', { name: '确定', exact: true }).click()
  await said(page, '退票核验')
  await onPage(page, 'pages/ticket/detail')
  await expect(onTop(page).getByRole('region', { name: '改签票' })).toContainText('已退票')
})

test('there and back are one order; the ticket that is tapped goes back', async ({ browser, request }) => {
  test.slow()
  const me = await newPerson(request, '林夏')
  await link(me, request, ['林夏', '安娜'])
  const page = await appOf(browser, me)
  await open(page, `/pages/ticket/returnList?start=上海&end=北京&startDate=${await dayAfter(request, 3)}&endDate=${await dayAfter(request, 5)}&isTrain=true`)
  for (const name of ['去程', '返程']) {
    const way = onTop(page).getByRole('region', { name })
    await way.locator('button.train', { hasText: /二等座\s*有票/ }).first().click()
  }
  await follow(button(page, '下一步'))
  for (const name of ['去程', '返程'])
    await onTop(page).getByRole('region', { name }).getByRole('radio', { name: /二等座/ }).click()
  await follow(button(page, '添加乘客(成人)'))
  for (const name of [/林夏/, /安娜/])
    await onTop(page).getByRole('checkbox', { name }).click()
  // A child can't travel on what was ticked for an adult.
  await follow(button(page, '编辑安娜'))
  await onTop(page).getByRole('radio', { name: '儿童票' }).click()
  await button(page, '确定').click()
  await follow(button(page, '确认(已选1/9人)'))
  await button(page, '1A').first().click()
  await button(page, '1F').last().click()
  await field(page, '请填写联系人').fill('林夏')
  await field(page, '用于接收订单信息').fill('13800000000')
  // An order whose answer got lost, and that was cancelled since, isn't the one that is wanted now.
  await dev(request, 'fault', { path: '/qnlt/train/createTrainOrder', mode: 'lose' })
  await button(page, '提交订单').click()
  await hint(page, '网络连接失败，请稍后重试')
  const { records: [{ orderNo }] } = await ask(request, me, 'GET', '/qnlt/train/getOrderList?currentPage=1&size=20&type=0')
  // With something changed it is another order, and there is one that isn't paid.
  await field(page, '用于接收订单信息').fill('13800000001')
  await button(page, '提交订单').click()
  await follow(page.getByRole('button', { name: '查看订单' }))
  await said(page, '待支付')
  await panel(page, 'back')
  await ask(request, me, 'POST', '/qnlt/train/cancelOrder', { orderNo })
  const total = (await onTop(page).getByRole('button', { name: /总额/ }).locator('b').textContent())!
  await button(page, '提交订单').click()
  await onPage(page, 'pages/ticket/detailReturn')
  await expect(onTop(page)).toContainText(total)
  await button(page, '立即支付').click()
  await payMoney(page)
  await said(page, '已为您订票成功')
  const [out, back] = ['去程', '返程'].map(name => onTop(page).getByRole('region', { name }))
  await back.getByRole('button', { name: '退票' }).click()
  await page.getByRole('button', { name: '确定', exact: true }).click()
  await expect(back).toContainText('已退票')
  await expect(out).toContainText('出票成功')
})

test('an order that was left in the pocket shows the truth when it is looked at', async ({ browser, request }) => {
  const me = await newPerson(request, '林夏')
  const orderNo = await booked(request, me, await link(me, request, ['林夏']))
  const page = await appOf(browser, me)
  await open(page, `/pages/ticket/detail?orderNo=${orderNo}`)
  await said(page, '出票成功')
  await panel(page, 'hide')
  const { customerOrderNo, trainTickets: [{ passengerId }] } = await ask(request, me, 'GET', `/qnlt/train/getOrderDetail?orderNo=${orderNo}`)
  await page.context().setOffline(true)
  await ask(request, me, 'POST', '/qnlt/train/applyRefundTicket', { mvrxOrderSn: customerOrderNo, passengerIds: [passengerId] })
  await dev(request, 'clock', { ms: 20_000 })
  await page.context().setOffline(false)
  await panel(page, 'show')
  await said(page, '已退票')
})
