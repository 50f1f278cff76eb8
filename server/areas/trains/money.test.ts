/*
 * Checks the handling of money for train tickets by random actions instead of fixed cases. Each
 * run books, pays, cancels, returns and changes tickets in random order, while requests are
 * repeated, the simulated railway fails and the clock jumps. Then it lets everything settle, and
 * compares what the user has paid according to the money log with the tickets of each order. The
 * random numbers depend only on the seed, so a failing run can be repeated.
 */
import type { Phone, TestServer } from '../../testing'
import type { FrequentPassenger, TrainListing, TrainOrder } from '@/wire/trains'
import Big from 'big.js'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { formatChinaDate } from '@/common/time/china'
import { DAY_MS } from '@/common/time/time'
import { PAYMENT_SUCCEEDED } from '@/wire/bank'
import { SEAT_TYPE, TICKET_CHANGE_STATE, TRAIN_ORDER_STATUS } from '@/wire/trains'
import { acceptOrRefundPayment, moneyLogOf } from '../../bank/payments'
import { startTestServer } from '../../testing'

const USER = 21
const STEPS = 300

/**
 * The three runs share the server, so its clock and the money log carry over from one to the next.
 * Each run therefore checks only the orders that it has collected itself.
 */
let server: TestServer
let me: Phone
let passengers: FrequentPassenger[]
beforeAll(async () => {
  server = await startTestServer()
  // Signing in yields the token that all later requests need, so this must come before `me` is
  // used.
  const { data } = await server.phone().post('/dev/signIn', { userId: USER })
  me = server.phone(data.token)
  passengers = (await me.post('/dev/trains/link', { uid: USER, passengers: ['林夏', '安娜', '贝宁'] })).data
})
afterAll(() => server.close())

/** A random generator that repeats the same sequence for a seed */
function createRandom(seed: number) {
  const next = () => {
    // Keeps the state as a 32-bit integer: `Math.imul` multiplies within 32 bits, and `| 0`, which
    // applies last, cuts the sum back to that size.
    seed = Math.imul(seed ^ seed >>> 15, 0x2C1B3C6D) + 0x9E3779B9 | 0
    // `>>> 0` makes the number unsigned, so the result is at least 0 and less than 1.
    return ((seed ^ seed >>> 13) >>> 0) / 2 ** 32
  }
  // The index stays below the length: 0.99 with 4 entries gives 3.96, thus index 3. An empty list
  // gives undefined, which callers must expect.
  return { next, pick: <T>(list: readonly T[]): T => list[Math.floor(next() * list.length)] }
}

/** What the user has paid for orders, minus refunds */
const paidFor = (numbers: string[]) => moneyLogOf(USER)
  .filter(({ number, type }) => numbers.includes(number) && type <= 2)
  .reduce((sum, line) => line.type === PAYMENT_SUCCEEDED ? sum.plus(line.sum) : sum.minus(line.sum), new Big(0))

it.each([1, 2, 3])('keeps money only for valid tickets, whatever responses get lost, and whatever is paid twice or late (%i)', async (seed) => {
  // Spreads the small seeds: 1, 2 and 3 become 7919, 15838 and 23757.
  const { next, pick } = createRandom(seed * 7919)
  const numbers = new Set<string>()
  /** Opened payments, which may be paid at any time */
  const tills: string[] = []
  let asked = 0

  /** Sometimes repeats a request, as if its response was lost: with the same request id, or without one. */
  const post = async (path: string, body: object) => {
    // The seed is part of the request id, because a plain counter would repeat the ids of an
    // earlier run on the same server.
    const address = `${path}?requestId=${seed}-${++asked}`
    const reply = await me.post(address, body)
    // Repeats 30% of the requests, about half of them with the same id and half without, so some
    // 15% each. The caller gets the second reply, since the first counts as lost.
    return next() < 0.3 ? me.post(next() < 0.5 ? address : path, body) : reply
  }
  const orderOf = async (number: string): Promise<TrainOrder> => (await me.get(`/qnlt/train/getOrderDetail?orderNo=${number}`)).data
  const anyOrder = async (): Promise<TrainOrder | undefined> => numbers.size ? orderOf(pick([...numbers])) : undefined
  const trains = async () => {
    // Chooses a day from 1 to 12 days ahead by the server's clock, which the test moves and which
    // therefore differs from the real one.
    const day = formatChinaDate((await me.get('/dev/clock')).data + DAY_MS * (1 + Math.floor(next() * 12)))
    const { data } = await me.get<TrainListing[]>(`/qnlt/train/queryLeftTicket?${new URLSearchParams({ fromStation: '上海', toStation: '北京', fromDate: day, trainType: 'G' })}`)
    return data
  }
  // Combines a random train with the fields that booking and changing have in common.
  const seats = async (people: { id: number }[]) => ({ ...pick(await trains()), isReturnParam: 0, isChooseSeats: false, seatType: pick([SEAT_TYPE.second, SEAT_TYPE.first]), passengerIds: people.map(({ id }) => id), chooseSeats: '', chooseSleeper: '000' })

  const firstOf = async (isWanted: (order: TrainOrder) => boolean) => (await Promise.all([...numbers].map(orderOf))).find(isWanted)
  const payOne = async () => {
    // Prefers an order with a change that awaits confirmation, so that changes get paid often
    // enough. Otherwise takes any order, whatever its state, which includes paid and cancelled
    // ones.
    const order = await firstOf(({ changePay }) => changePay === TICKET_CHANGE_STATE.unconfirmed) ?? await anyOrder()
    const isChange = order?.changePay === TICKET_CHANGE_STATE.unconfirmed
    // A change is paid by its own amount and with order type 2, the original order by its total
    // with type 1.
    const { data } = order ? await post('/aliPay/createPayOrder', { paymentType: pick(['alipay', 'alipay', 'wxpay']), orderNo: order.orderNo, mvrxOrderNo: order.customerOrderNo, payAmount: Number(isChange ? order.changePayAmount : order.totalAmount), orderType: isChange ? 2 : 1 }) : { data: '' }
    const secret = /order=(\w+)/.exec(data ?? '')?.[1]
    // No payment was opened, for example because there is no order yet or the server refused it.
    if (!secret)
      return
    // Payments stay in this list even after they are paid, so a later step can pay the same one
    // twice. The 30% that aren't paid at once may be paid late or not before the end.
    tills.push(secret)
    if (next() < 0.7)
      acceptOrRefundPayment(secret)
  }

  // Each entry is equally likely, so listing one twice doubles its share: `payOne` gets 2 of 11
  // steps, and so does moving the clock forward.
  const doings = [
    async () => {
      // Each of the three passengers joins with a probability of 60%, so in about 6% of the cases
      // (0.4 × 0.4 × 0.4) the request names nobody.
      const people = passengers.filter(() => next() < 0.6)
      const { data } = await post('/qnlt/train/createTrainOrder', { ...await seats(people), contactName: '林夏', contactMobile: '13800000000' })
      if (data)
        numbers.add(data)
    },
    payOne,
    payOne,
    async () => tills.length && acceptOrRefundPayment(pick(tills)),
    async () => next() < 0.5 && post('/qnlt/train/cancelOrder', { orderNo: pick([...numbers]) ?? '' }),
    async () => {
      const order = await anyOrder()
      const ticket = order && pick(order.trainTickets)
      if (ticket)
        await post('/qnlt/train/applyRefundTicket', { mvrxOrderSn: order.customerOrderNo, passengerIds: [ticket.passengerId], ticketNos: [ticket.ticketNo] })
    },
    async () => {
      // Only booked orders without a change qualify here, unlike for returns, which are tried on
      // any order.
      const order = await firstOf(({ orderStatus, changePay }) => orderStatus === TRAIN_ORDER_STATUS.booked && changePay === TICKET_CHANGE_STATE.none)
      const ticket = order && pick(order.trainTickets)
      if (ticket)
        await post('/qnlt/train/applyChangeTicket', { ...await seats([{ id: ticket.passengerId }]), mvrxOrderNo: order.customerOrderNo, ticketNos: [ticket.ticketNo] })
    },
    async () => {
      // Takes the latest change in whatever state it is, so the cancellation may come before or
      // after its payment.
      const change = (await anyOrder())?.trainChaOrder.at(-1)
      if (change)
        await post('/qnlt/train/cancelChange', { chaNo: change.chaNo })
    },
    async () => me.post('/dev/trains', { fails: pick(['', '', '', 'hold', 'issue', 'refund']) }),
    async () => me.post('/dev/clock', { ms: pick([3000, 3000, 3000, 60_000, 11 * 60_000]) }),
    async () => me.post('/dev/clock', { ms: 3000 }),
  ]
  // Waits for each action before the next one starts. Running them at once would mix up the order
  // in which they draw random numbers, and a seed would no longer repeat its run.
  for (let step = 0; step < STEPS; step++)
    await pick(doings)()

  // Lets everything finish, and pays all open payments late.
  await me.post('/dev/trains', { fails: '' })
  // Jumps further than the largest random step of 11 minutes. Failures must be switched off before
  // that, or pending work could fail again.
  await me.post('/dev/clock', { ms: 12 * 60_000 })
  // Pays every payment once more, including those that were paid already, so each of them must be
  // handled without keeping money twice.
  tills.forEach(secret => acceptOrRefundPayment(secret))
  // Gives the server time to settle what the late payments have set off, before the results are
  // read.
  await me.post('/dev/clock', { ms: 12 * 60_000 })

  const ends = new Set<number>()
  for (const orderNo of numbers) {
    const { orderStatus, customerOrderNo, trainTickets, trainChaOrder, serviceFeeAmount } = await orderOf(orderNo)
    ends.add(orderStatus)
    // A change has tickets of its own, so these are counted together with those of the original
    // order.
    const tickets = [...trainTickets, ...trainChaOrder.flatMap(one => one.trainTickets)]
    // Changes are logged under their own numbers. Leaving them out would miss what was paid and
    // refunded for them.
    const kept = paidFor([customerOrderNo, ...trainChaOrder.map(({ chaNo }) => chaNo)])
    const faresOf = (...states: string[]) => tickets.filter(({ ticketStatusName }) => states.includes(ticketStatusName))
      .reduce((sum, { ticketPrice }) => sum.plus(ticketPrice!), new Big(0))
    if (orderStatus === TRAIN_ORDER_STATUS.booked || orderStatus === TRAIN_ORDER_STATUS.returned) {
      // Fares of valid tickets and the service fee stay paid; of returned tickets at most 20% is kept.
      const least = faresOf('出票成功', '改签成功', '改签失败', '退票失败').plus(serviceFeeAmount!)
      // Allows a range, because the test doesn't compute the exact fee. With a valid ticket for
      // 500, a service fee of 10 and a returned ticket for 600, between 510 and 630 must remain
      // paid.
      const fees = faresOf('已退票').times(0.2)
      expect(kept.gte(least) && kept.lte(least.plus(fees)), `${orderNo}: ${kept} for ${least} to ${least.plus(fees)}`).toBe(true)
    }
    else {
      // In any other final state everything must have been refunded. Compares text, because `toBe`
      // would compare two `Big` objects by identity.
      expect(String(kept), `${orderNo} ${orderStatus}`).toBe('0')
    }
  }
  // The run must include both completed and failed orders.
  expect([...ends].some(status => status === TRAIN_ORDER_STATUS.booked || status === TRAIN_ORDER_STATUS.returned)).toBe(true)
  // Orders that all end in the same state would prove little, so at least two different final
  // states must occur.
  expect(ends.size).toBeGreaterThan(1)
}, 60_000)
