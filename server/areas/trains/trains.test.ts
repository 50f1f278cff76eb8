/*
 * Tests booking, paying, changing and refunding train tickets through the routes of a test server.
 * The tests share one server, which is reset before each of them, and act as user 21 through `me`.
 * Work such as holding seats or issuing tickets finishes when the server's clock moves on, so
 * tests call `pass` between a request and the check of its result. `/dev/trains` makes a chosen
 * step fail, and payments are completed by calling the bank module directly.
 */
import type { Phone, TestServer } from '../../testing'
import type { FrequentPassenger, OrderEntry, TrainListing, TrainOrder, TrainOrderRequest } from '@/wire/trains'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { formatChinaDate } from '@/common/time/china'
import { addDays } from '@/common/time/days'
import { parseTimeOrNow } from '@/common/time/time'
import { PAYMENT_REFUNDED, PAYMENT_SUCCEEDED } from '@/wire/bank'
import { CHANGED_TICKET, SEAT_TYPE, TICKET_CHANGE_STATE, TRAIN_ORDER_STATUS, UNPAID_ORDER_EXISTS } from '@/wire/trains'
import { couponTemplates, giveCoupon } from '../../bank/coupons'
import { acceptOrRefundPayment, moneyLogOf } from '../../bank/payments'
import { startTestServer } from '../../testing'

let server: TestServer
let me: Phone
let day = ''
beforeAll(async () => {
  server = await startTestServer()
})
// The reset comes before signing in, so the token belongs to the state that the test uses. The day
// of travel is counted from the server's clock, because tests move that clock: three days ahead,
// which also decides the refund fee.
beforeEach(async () => {
  await server.phone().post('/dev/reset')
  const { data } = await server.phone().post('/dev/signIn', { userId: 21 })
  me = server.phone(data.token)
  day = addDays(formatChinaDate((await me.get('/dev/clock')).data), 3)
})

afterAll(() => server.close())

/**
 * The empty `trainType` asks for trains of any type. The result is undefined, in spite of the
 * declared type, when no train runs between the stations.
 */
const search = async (from: string, to: string, date = day): Promise<TrainListing[]> =>
  (await me.get(`/qnlt/train/queryLeftTicket?${new URLSearchParams({ fromStation: from, toStation: to, fromDate: date, trainType: '' })}`)).data
/**
 * Moves the server's clock forward. The default of three seconds is enough for a hold, an issue, a
 * change or a refund to finish.
 */
const pass = (ms = 3000) => me.post('/dev/clock', { ms })
const orderOf = async (orderNo: string): Promise<TrainOrder> => (await me.get(`/qnlt/train/getOrderDetail?orderNo=${orderNo}`)).data

it('lists the same trains every time, with all kinds of seats', async () => {
  const trains = await search('上海', '北京')
  // The second search must equal the first, because later steps send back trains that were found
  // earlier.
  expect(await search('上海', '北京')).toEqual(trains)
  const seats = trains.flatMap(({ Seats }) => Seats)
  expect(new Set(seats.map(({ seatType }) => seatType))).toEqual(new Set([SEAT_TYPE.second, SEAT_TYPE.first, SEAT_TYPE.business, SEAT_TYPE.none, 5, 6, 7]))
  expect(seats.map(({ leftTicketNum }) => leftTicketNum)).toEqual(expect.arrayContaining([0, 20, 21]))
  expect((await search('上海', '乌鲁木齐')).some(({ arrive_days }) => arrive_days === 2)).toBe(true)
  // A pair of stations without trains gives undefined, not an empty list.
  expect(await search('三亚', '拉萨')).toBeUndefined()
  // The train may begin before the station where the passenger gets on, so that station must just
  // be among the stops, while the first and last stops must be the train's own ends.
  const [{ trainNo, fromStation, beginStation, endStation }] = trains
  const { data: stops } = await me.get(`/qnlt/train/queryByTrainCodeV2?trainNo=${trainNo}`)
  expect(stops.map((stop: { stationName: string }) => stop.stationName)).toContain(fromStation)
  expect([stops[0].stationName, stops.at(-1).stationName]).toEqual([beginStation, endStation])
})

/**
 * Builds a booking request from a train that the search returned. Later spreads win: the train's
 * fields replace the contact defaults if they share a name, and `fields` replaces anything. The
 * default `chooseSeats` is for two passengers: "1A2F" leads to seats 01A and 02F. Tests with one
 * passenger pass "1A" or an empty string.
 */
const wish = (train: TrainListing, passengers: FrequentPassenger[], fields: Partial<TrainOrderRequest> = {}) => ({
  isReturnParam: 0,
  contactName: '林夏',
  contactMobile: '13700000000',
  ...train,
  isChooseSeats: true,
  seatType: SEAT_TYPE.second,
  passengerIds: passengers.map(({ id }) => id),
  chooseSeats: '1A2F',
  chooseSleeper: '000',
  ...fields,
})

/**
 * Finds a train whose first kind of seat is second class with more than 20 left, so that the few
 * bookings of a test can't use them up.
 */
const fastTrain = async () => (await search('上海', '北京')).find(({ Seats: [first] }) => first.seatType === SEAT_TYPE.second && first.leftTicketNum > 20)!

const EMPTY = { serialNumber: 0, cardType: 1, passengerType: 1, id: null }

/**
 * Links a railway account with these passengers to user 21 and returns them with the ids that a
 * booking needs. Without names, the account is linked with no passengers.
 */
const withPassengers = async (...passengers: string[]): Promise<FrequentPassenger[]> =>
  (await me.post('/dev/trains/link', { uid: 21, passengers })).data

it('verifies a new telephone by text message, and doesn\'t change verified names', async () => {
  await withPassengers()
  const anna = { ...EMPTY, name: '安娜', cardNo: '110101199003071234', mobile: '13911112222' }
  const save = (fields: object) => me.post('/qnlt/user/editFrequentPassenger', fields)
  const asked = await save(anna)
  // The first attempt isn't saved. It is answered with code 901 and a six-digit code to be sent
  // from the new telephone.
  expect(asked).toMatchObject({ code: 901, data: expect.stringMatching(/^\d{6}$/) })
  // Asking again before the message arrives must give the same code; otherwise a message already
  // sent would no longer count.
  expect((await save(anna)).data).toBe(asked.data)
  await me.post('/dev/trains/sms', { code: asked.data })
  expect((await save(anna)).code).toBe(200)
  // Saving the same passenger again succeeds, because the first response may have been lost.
  expect((await save(anna)).code).toBe(200)
  // `others` must be empty: saving twice mustn't add a second entry.
  const { data: [known, ...others] } = await me.get<FrequentPassenger[]>('/qnlt/user/getFrequentPassengers')
  expect(others).toEqual([])
  expect((await save({ ...known, name: '安妮' })).message).toBe('该乘客已通过核验，姓名和证件不可修改')
  // Only adults can be booked, and an edited passenger keeps their position in the list.
  expect((await save({ ...EMPTY, name: '贝宁', cardNo: '110101199003071235', mobile: known.mobile })).code).toBe(200)
  expect((await save({ ...known, passengerType: 2 })).code).toBe(200)
  const { data: people } = await me.get<FrequentPassenger[]>('/qnlt/user/getFrequentPassengers')
  expect(people.map(({ name }) => name)).toEqual(['安娜', '贝宁'])
  expect((await me.post('/qnlt/train/createTrainOrder', wish(await fastTrain(), people))).message).toBe('乘客信息已变更，请重新选择乘客')
})

it('books once for repeated requests, and gives each seat to one passenger', async () => {
  const passengers = await withPassengers('林夏', '安娜')
  const train = await fastTrain()
  // The request id goes into the address and the body stays the same, so the id alone tells a
  // repetition from a new request.
  const book = (requestId = 'first') => me.post(`/qnlt/train/createTrainOrder?requestId=${requestId}`, wish(train, passengers))
  const { data: orderNo } = await book()
  expect((await book()).data).toBe(orderNo)
  // A new request isn't answered with the existing order, which may have other seats and another price.
  expect(await book('second')).toMatchObject({ code: UNPAID_ORDER_EXISTS, data: orderNo, message: '林夏已有该车次的订单，尚未支付' })
  // Until the clock moves on, the seats aren't held and have no numbers yet.
  await pass()
  const order = await orderOf(orderNo)
  // The total is two fares plus a service fee of 5 for each of the two passengers. With a fare of
  // 500 that is 2 × 500 + 10 = 1010.
  expect(order).toMatchObject({ orderStatus: 2, changePay: 4, totalAmount: String(2 * Number(train.Seats[0].ticketPrice) + 10) })
  expect(order.trainTickets.map(({ seatNo }) => seatNo)).toEqual(['02车01A号', '02车02F号'])
  // Nobody can see another user's order.
  const { data } = await server.phone().post('/dev/signIn', { userId: 22 })
  // The second user gets a phone of their own, so `me` stays signed in as user 21 for the steps
  // below.
  const other = server.phone(data.token)
  expect((await other.get(`/qnlt/train/getOrderDetail?orderNo=${orderNo}`)).message).toBe('订单不存在')
  // The passengers are on the list of user 21, so user 22 can't book for them by sending their
  // ids.
  expect((await other.post('/qnlt/train/createTrainOrder', wish(train, passengers))).message).toBe('乘客信息已变更，请重新选择乘客')
  // An order that isn't paid is cancelled when its time to pay runs out, which ten minutes are
  // enough for.
  await pass(10 * 60_000)
  expect((await orderOf(orderNo)).orderStatus).toBe(TRAIN_ORDER_STATUS.cancelled)
  // A cancelled order no longer answers its request id: the same id now books a new order.
  expect((await book()).data).not.toBe(orderNo)
})

it('reports why seats couldn\'t be held', async () => {
  // The failure must be set before booking. The booking itself still succeeds, and the failure
  // shows up in the order after the clock has moved.
  await me.post('/dev/trains', { fails: 'hold' })
  const { data: orderNo } = await me.post('/qnlt/train/createTrainOrder', wish(await fastTrain(), await withPassengers('林夏')))
  await pass()
  expect(await orderOf(orderNo)).toMatchObject({ orderStatus: 3, unFinishedReason: expect.stringContaining('余票不足') })
  const { data: { records } } = await me.get<{ records: OrderEntry[] }>('/qnlt/train/getOrderList?currentPage=1&size=20&type=0')
  expect(records).toMatchObject([{ orderNo, orderStatusName: '占座失败' }])
})

/**
 * Posts a request that must succeed, and names the path if it doesn't. Tests that expect a refusal
 * call `me.post` themselves.
 */
const post = async (path: string, body: object) => {
  const reply = await me.post(path, body)
  expect(reply, path).toMatchObject({ code: 200 })
  return reply.data
}

/** Opens an order's payment as the app does; returns the function that pays it. */
async function openPayment({ orderNo, customerOrderNo, totalAmount, changePay, changePayAmount }: TrainOrder): Promise<() => void> {
  // A pending change is paid on its own: the amount is the difference in price and the order type
  // is 2. Otherwise the whole order is paid, with type 1.
  const isChange = changePay !== TICKET_CHANGE_STATE.none
  const info = await post('/aliPay/createPayOrder', { paymentType: 'alipay', mvrxOrderNo: customerOrderNo, orderNo, payAmount: Number(isChange ? changePayAmount : totalAmount), orderType: isChange ? 2 : 1 })
  // Opening and paying are separate, so that a test can do something in between, such as
  // cancelling the order. If the response holds no payment data, the returned function does
  // nothing.
  return () => info && acceptOrRefundPayment(new URLSearchParams(info).get('order')!)
}

/** All payments and refunds of a user, oldest first */
const moneyOf = (uid: number) => moneyLogOf(uid).map(({ type, sum }) => [type, Number(sum)])

/**
 * Takes an order all the way to its result: request, hold, payment, issue. It returns the order as
 * it is then, which is a booked one unless the test made a step fail.
 */
async function booked(wanted: object): Promise<TrainOrder> {
  const orderNo = await post('/qnlt/train/createTrainOrder', wanted)
  // The seats have to be held before the payment is opened, because the order is read again for
  // its amount and state.
  await pass()
  ;(await openPayment(await orderOf(orderNo)))()
  // After the payment, the tickets are issued when the clock moves on.
  await pass()
  return orderOf(orderNo)
}

it('refunds payments for cancelled orders and for orders without tickets', async () => {
  const passengers = await withPassengers('林夏')
  const train = await fastTrain()
  const orderNo = await post('/qnlt/train/createTrainOrder', wish(train, passengers, { chooseSeats: '1A' }))
  await pass()
  const order = await orderOf(orderNo)
  // The payment is opened while the order can still be paid, and completed after the cancellation,
  // as when a user cancels while the payment app is open. The money must come back, and the order
  // must stay cancelled.
  const pay = await openPayment(order)
  await post('/qnlt/train/cancelOrder', { orderNo })
  pay()
  const total = Number(order.totalAmount)
  expect(moneyOf(21)).toEqual([[PAYMENT_SUCCEEDED, total], [PAYMENT_REFUNDED, total]])
  expect((await orderOf(orderNo)).orderStatus).toBe(TRAIN_ORDER_STATUS.cancelled)

  // Now the order is paid in time, but no tickets can be issued, which must also refund the whole
  // amount.
  await post('/dev/trains', { fails: 'issue' })
  expect(await booked(wish(train, passengers, { chooseSeats: '1A' }))).toMatchObject({ orderStatus: TRAIN_ORDER_STATUS.unissued, unFinishedReason: expect.any(String) })
  // The first two entries belong to the cancelled order above.
  expect(moneyOf(21).slice(2)).toEqual([[PAYMENT_SUCCEEDED, total], [PAYMENT_REFUNDED, total]])
})

it('changes a ticket once, charges the difference, and refunds the fare when the new ticket is returned', async () => {
  const passengers = await withPassengers('林夏', '安娜')
  const order = await booked(wish(await fastTrain(), passengers))
  expect(order).toMatchObject({ orderStatus: TRAIN_ORDER_STATUS.booked, changePay: TICKET_CHANGE_STATE.none })
  const [{ ticketNo, ticketPrice }] = order.trainTickets
  // Nine days after `day` is twelve days from now, which is early enough for a refund without a
  // fee at the end of the test. The second kind of seat must be first class, so the new ticket
  // costs more.
  const better = (await search('上海', '北京', addDays(day, 9))).find(({ Seats: [, first] }) => first.seatType === SEAT_TYPE.first && first.leftTicketNum > 0)!
  // Just the first of the two passengers changes. `ticketNos` names the old ticket, and
  // `mvrxOrderNo` the order that it belongs to.
  const wanted = { ...wish(better, passengers.slice(0, 1), { seatType: SEAT_TYPE.first, chooseSeats: '1F' }), mvrxOrderNo: order.customerOrderNo, ticketNos: [ticketNo] }
  // A passenger who was removed from the list keeps their ticket.
  await post('/qnlt/user/deleteFrequentPassenger', passengers[0])
  await post('/qnlt/train/applyChangeTicket', wanted)
  // A repeated request succeeds without starting a second change: the order below must have
  // exactly one.
  await post('/qnlt/train/applyChangeTicket', wanted)
  expect(await orderOf(order.orderNo)).toMatchObject({ changePay: TICKET_CHANGE_STATE.holding, trainChaOrder: [{ chaOrderStatus: 30 }] })
  await pass()
  const pending = await orderOf(order.orderNo)
  // With an old fare of 550 and a new one of 930, `more` is 380.
  const more = Number(better.Seats[1].ticketPrice) - Number(ticketPrice)
  expect(pending).toMatchObject({ changePay: TICKET_CHANGE_STATE.unconfirmed, changePayAmount: String(more), trainChaOrder: [{ chaOrderStatus: 31 }] })
  ;(await openPayment(pending))()
  await pass()
  const done = await orderOf(order.orderNo)
  const costs = ({ ticketAmount, totalAmount }: TrainOrder) => [ticketAmount, totalAmount].map(Number)
  // Both amounts of the original order grow by the difference: with 380 more, a total of 1110
  // becomes 1490.
  expect(costs(done), 'the order costs what was paid for it').toEqual(costs(order).map(sum => sum + more))
  // The old ticket stays in the order, marked as changed, and the other passenger's ticket isn't
  // touched. The new ticket is found under `trainChaOrder`.
  expect(done).toMatchObject({ changePay: TICKET_CHANGE_STATE.done, trainTickets: [{ ticketStatusName: '已改签' }, { ticketStatusName: '出票成功' }] })
  expect(done.trainChaOrder[0].trainTickets).toMatchObject([{ ticketStatus: CHANGED_TICKET, seatNo: '02车01F号' }])

  // The ticket list is empty, so the passenger id alone selects the ticket. Without `chaNo` that
  // is the old one, which was exchanged and can't be refunded any more.
  const back = { mvrxOrderSn: order.customerOrderNo, passengerIds: [passengers[0].id], ticketNos: [] }
  expect((await me.post('/qnlt/train/applyRefundTicket', back)).message).toBe('林夏的车票不能退票')
  const returnTicket = () => post('/qnlt/train/changeApplyRefundTicket', { ...back, chaNo: done.trainChaOrder[0].chaNo })
  // The first attempt to return the new ticket fails. The ticket must go back to its earlier
  // state, since it could never be returned if it stayed in progress.
  await post('/dev/trains', { fails: 'refund' })
  await returnTicket()
  await pass()
  expect((await orderOf(order.orderNo)).trainChaOrder[0].trainTickets, 'can be tried again').toMatchObject([{ ticketStatus: CHANGED_TICKET }])
  await returnTicket()
  // The second request arrives while the refund is in progress. It must succeed but not pay out
  // twice.
  await returnTicket()
  await pass()
  // More than eight days before departure the whole fare is refunded, to each payment that it came from.
  expect(moneyOf(21).slice(2)).toEqual([[PAYMENT_REFUNDED, more], [PAYMENT_REFUNDED, Number(ticketPrice)]])
  expect((await me.get('/qnlt/train/getOrderList?currentPage=1&size=20&type=4')).data.records).toMatchObject([{ refundStatus: 1, changeTicket: 1 }])
})

it('displays the train that is valid now, and rejects a change to a train that the passenger already has a ticket for', async () => {
  const passengers = await withPassengers('林夏', '安娜')
  const order = await booked(wish(await fastTrain(), passengers))
  // Both trains leave two days before...
  const [first, second] = (await search('上海', '南京', addDays(day, 1))).filter(({ Seats: [one] }) => one.seatType === SEAT_TYPE.second && one.leftTicketNum > 1)
  // `at` selects the passenger together with their ticket in the order, so the two always belong
  // together.
  const change = (train: TrainListing, at: number) => me.post('/qnlt/train/applyChangeTicket', {
    ...wish(train, [passengers[at]], { chooseSeats: '' }),
    mvrxOrderNo: order.customerOrderNo,
    ticketNos: [order.trainTickets[at].ticketNo],
  })
  const listed = async () => (await me.get('/qnlt/train/getOrderList?currentPage=1&size=20&type=0')).data.records[0].trainCode
  // The payment is opened but never completed, because these changes cost nothing extra: opening
  // it is enough to confirm them.
  const changed = async (train: TrainListing, at: number) => {
    expect((await change(train, at)).code).toBe(200)
    await pass()
    await openPayment(await orderOf(order.orderNo))
    await pass()
    return listed()
  }
  // The passenger's own ticket is for this train, so changing to it would give them the same train
  // twice.
  expect((await change(await fastTrain(), 0)).message).toBe('林夏已有该车次的车票，请选择其他车次')
  // The order list shows the train that leaves first: the old one, for which the other passenger still has a ticket.
  expect(await changed(second, 0)).toBe(order.trainCode)
  // Now neither passenger has a ticket for the old train, and `first` leaves before `second`.
  expect(await changed(first, 1)).toBe(first.trainCode)
  // The first change order is the one to `second`, and it has the stops of its own train.
  const { trainChaOrder: [{ stopover }] } = await orderOf(order.orderNo)
  expect(stopover.map(({ stationName }) => stationName)).toContain(second.toStation)
})

it('takes no money for a train that has left', async () => {
  const passengers = await withPassengers('林夏', '安娜')
  const [soon, later] = (await search('上海', '北京')).filter(({ Seats: [one] }) => one.seatType === SEAT_TYPE.second && one.leftTicketNum > 1)
  // Moves the clock to so many minutes before `soon` leaves. The distance is computed from the
  // server's present time, so it doesn't matter how much time the earlier steps took.
  const before = async (minutes: number) => pass(parseTimeOrNow(soon.fromDateTime) - minutes * 60_000 - (await me.get('/dev/clock')).data)
  // This ticket is booked and paid well before departure. Five minutes before it, the test adds an
  // unpaid order for the same train and a change from that train to a later one.
  const order = await booked(wish(soon, passengers.slice(0, 1), { chooseSeats: '1A' }))
  await before(5)
  const orderNo = await post('/qnlt/train/createTrainOrder', wish(soon, passengers.slice(1), { chooseSeats: '1A' }))
  await post('/qnlt/train/applyChangeTicket', { ...wish(later, passengers.slice(0, 1), { chooseSeats: '1A' }), mvrxOrderNo: order.customerOrderNo, ticketNos: [order.trainTickets[0].ticketNo] })
  await pass()
  const open = await Promise.all([orderNo, order.orderNo].map(orderOf))
  // Five minutes are less than the usual time to pay, so both limits are the departure of `soon`.
  // That also holds for the change, though its new train leaves later.
  expect(open).toMatchObject([{ orderStatus: TRAIN_ORDER_STATUS.unpaid, payLimitTime: soon.fromDateTime }, { changePay: TICKET_CHANGE_STATE.unconfirmed, payLimitTime: soon.fromDateTime }])
  // At the moment of departure the unpaid order is cancelled. The change is dropped too, but the
  // paid order behind it stays booked.
  await before(0)
  expect(await orderOf(orderNo)).toMatchObject({ orderStatus: TRAIN_ORDER_STATUS.cancelled })
  expect(await orderOf(order.orderNo)).toMatchObject({ changePay: TICKET_CHANGE_STATE.none, orderStatus: TRAIN_ORDER_STATUS.booked })
})

it('gives each passenger their own berth', async () => {
  const passengers = await withPassengers('林夏', '安娜', '贝宁')
  // The second kind of seat must be a berth, with more than the three left that this test books.
  const sleeper = (await search('上海', '乌鲁木齐')).find(({ Seats: [, berths] }) => berths.otherSeats && berths.leftTicketNum > 5)!
  const lowerFor = async (people: FrequentPassenger[]) => {
    // The first digit of `chooseSleeper` is the number of passengers: "200" for two of them.
    const orderNo = await post('/qnlt/train/createTrainOrder', wish(sleeper, people, { seatType: 6, chooseSeats: '', chooseSleeper: `${people.length}00` }))
    await pass()
    return (await orderOf(orderNo)).trainTickets.map(({ seatNo }) => seatNo)
  }
  // Two passengers are booked in one order and the third in another, one after the other. Three
  // different numbers show that berths are shared out correctly within an order and between
  // orders.
  expect(new Set([...await lowerFor(passengers.slice(1)), ...await lowerFor(passengers.slice(0, 1))]).size).toBe(3)
})

it('refunds the right one of two tickets, and no more than was paid', async () => {
  const passengers = await withPassengers('林夏')
  const kind = couponTemplates.add({ name: '火车票代金券', cover: '', points: '0', left: 9, instructions: '', type: 1, couponType: 1, price: '10.00', reach: '100.00', days: 30 })
  const { id: voucherCouponId } = giveCoupon(21, kind.id)
  const there = await fastTrain()
  const home = (await search('北京', '上海', addDays(day, 1))).find(({ Seats: [first] }) => first.seatType === SEAT_TYPE.second && first.leftTicketNum > 0)!
  // The way home is a complete request of its own, nested in the request for the way there. Both
  // are paid as one order.
  const returnOrderRequest = wish(home, passengers, { chooseSeats: '' })
  const order = await booked({ ...wish(there, passengers, { chooseSeats: '' }), isReturnParam: 1, returnOrderRequest, voucherCouponId })
  const [out, back] = [order.trainTickets[0], order.returnOrder!.trainTickets[0]]
  // Both tickets belong to the same passenger, so the passenger id can't tell them apart, and the
  // refund has to go by the ticket number.
  expect(out.passengerId).toBe(back.passengerId)
  const refund = (ticketNo: string) => post('/qnlt/train/applyRefundTicket', { mvrxOrderSn: order.customerOrderNo, passengerIds: [out.passengerId], ticketNos: [ticketNo] })
  await refund(back.ticketNo)
  await pass()
  const half = await orderOf(order.orderNo)
  // The way home was returned first, so the way there must still be valid.
  expect([half.trainTickets[0], half.returnOrder!.trainTickets[0]].map(({ ticketStatusName }) => ticketStatusName)).toEqual(['出票成功', '已退票'])
  await refund(out.ticketNo)
  await pass()
  expect((await orderOf(order.orderNo)).orderStatusName).toBe('已退票')
  // The first entry is the payment for both ways, and the rest are refunds.
  const [[, whole], ...parts] = moneyOf(21)
  // Three days before departure the fee is 5%; the service fee isn't refunded.
  const fees = [out, back].reduce((sum, { ticketPrice }) => sum + Number(ticketPrice) * 0.05, 0)
  // If 1100 was paid for two fares of 550, the fees are 55, and the refunds add up to 1100 - 10 -
  // 55 = 1035. The comparison allows a difference below 0.05, because refunds are rounded.
  expect(parts.reduce((sum, [, part]) => sum + part, 0)).toBeCloseTo(whole - 10 - fees, 1)
})

it('uses up no coupon for a failed order, and returns the coupons of a cancelled one', async () => {
  const passengers = await withPassengers('林夏')
  // Type 1 is used for the fare and type 2 for the service fee. Both coupons have the same price,
  // so the amounts below differ only because of what they are used for.
  const [fare, service] = ([1, 2] as const).map((couponType) => {
    const kind = couponTemplates.add({ name: '券', cover: '', points: '0', left: 9, instructions: '', type: 1, couponType, price: '10.00', reach: '1.00', days: 30 })
    return giveCoupon(21, kind.id).id
  })
  const train = await fastTrain()
  const book = (serviceCouponId: number) => me.post('/qnlt/train/createTrainOrder', wish(train, passengers, { chooseSeats: '1A', voucherCouponId: fare, serviceCouponId } as object))
  // The fare coupon is valid here, but the service coupon doesn't exist. The refused order mustn't
  // use up the valid one, which the next booking needs.
  expect((await book(9999)).message).toBe('优惠券不可用')
  const { data: orderNo } = await book(service)
  // The service coupon is worth 10 but takes off just 5, the whole service fee for one passenger.
  expect(await orderOf(orderNo)).toMatchObject({ voucherCouponAmount: '10', serviceCouponAmount: '5' })
  await post('/qnlt/train/cancelOrder', { orderNo })
  // Booking with the same two coupons succeeds again, which shows that the cancellation returned
  // them. The order must be a new one.
  expect(await book(service)).toMatchObject({ code: 200, data: expect.not.stringContaining(orderNo) })
})
