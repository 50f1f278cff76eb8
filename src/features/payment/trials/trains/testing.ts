/*
 * Books a random train, pays for it, and checks the server's orders against its payments. `pay`
 * searches a day, creates an order, waits until the seats are no longer being held, and pays only
 * if the order is then unpaid. `check` compares both sides by `customerOrderNo`, the number that
 * `pay` hands to the payment as `mvrxOrderNo`.
 */
import type { Payer, PaymentTrial } from '../../testing'
import { expect, vi } from 'vitest'
import { formatChinaDate } from '@/common/time/china'
import { DAY_MS } from '@/common/time/time'
import { SEAT_TYPE, TRAIN_ORDER_STATUS, TRAIN_PAYMENT_TYPE } from '@/wire/trains'
import { payments } from '../../../../../server/bank/payments'
import { linkSampleRailAccount, passengersOf } from '../../../../../server/trains/passengers'
import { railSettings, trainOrdersOf } from '../../../../../server/world/trains'

/** Creates a passenger for each buyer, and makes the simulated railway respond at once. */
function getPassengerId({ user: { id } }: Payer): number {
  // The settings record is shared by all buyers, so only the first one adds it.
  if (!railSettings.get(1))
    railSettings.add({ id: 1, stepMs: 0, fails: '' })
  return (passengersOf(id)[0] ?? linkSampleRailAccount(id, ['付款人'])[0]).id
}

export const trial: PaymentTrial = {
  async pay(payer) {
    const { app, choices } = payer
    const fromDate = formatChinaDate(Date.now() + choices.oneOf([3, 5, 7, 9, 11]) * DAY_MS)
    const trains = await app.trains.queryLeftTicket({ fromStation: '上海', toStation: '北京', fromDate, trainType: 'G' })
    // The train's fields are spread first, so the values below win where names coincide.
    const orderNo = await app.trains.createTrainOrder({
      ...choices.oneOf(trains!),
      isReturnParam: 0,
      contactName: '付款人',
      contactMobile: '13800000000',
      isChooseSeats: false,
      seatType: SEAT_TYPE.second,
      passengerIds: [getPassengerId(payer)],
      chooseSeats: '',
      chooseSleeper: '000',
    })
    // `waitFor` calls this again whenever it throws, be it from the failed expectation or a failed
    // request, and rejects after 5 seconds.
    const order = await vi.waitFor(async () => {
      const now = await app.trains.getOrderDetail(orderNo)
      expect(now.orderStatus).not.toBe(TRAIN_ORDER_STATUS.holding)
      return now
    }, { timeout: 5000 })
    if (order.orderStatus === TRAIN_ORDER_STATUS.unpaid)
      await payer.payOrder(paymentType => app.trains.createPayOrder({ paymentType, mvrxOrderNo: order.customerOrderNo, orderNo, payAmount: Number(order.totalAmount), orderType: TRAIN_PAYMENT_TYPE.order }))
  },
  check({ user }) {
    const orders = trainOrdersOf(user.id)
    const travels = orders.filter(({ status }) => status === TRAIN_ORDER_STATUS.issuing || status === TRAIN_ORDER_STATUS.booked)
    const paid = payments.all().filter(({ uid, area, state }) => uid === user.id && area === 'trainTickets' && state === 'paid')
    // Equal lists prove both directions: no paid order without a ticket under way, and no such
    // ticket without a payment. Sorting makes the order of the records irrelevant.
    expect(travels.map(({ customerOrderNo }) => customerOrderNo).sort()).toEqual(paid.map(({ number }) => number).sort())
    // A retried order must not book the same train twice.
    const trains = travels.map(({ rides: [{ train }] }) => train.trainNo + train.fromDateTime)
    expect(new Set(trains).size).toBe(trains.length)
  },
}
