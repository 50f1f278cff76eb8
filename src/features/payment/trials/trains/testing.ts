import type { Payer, Trial } from '../../testing'
import { expect, vi } from 'vitest'
import { chinaDay } from '@/common/time/china'
import { DAY_MS } from '@/common/time/time'
import { ORDER, PAY_FOR, SEAT } from '@/wire/trains'
import { payments } from '../../../../../server/bank/payments'
import { addAccount, passengersOf } from '../../../../../server/trains/passengers'
import { railSettings, trainOrdersOf } from '../../../../../server/world/trains'

/** The railway answers at once, and every payer travels alone. */
function passengerOf({ user: { id } }: Payer): number {
  if (!railSettings.get(1))
    railSettings.add({ id: 1, stepMs: 0, fails: '' })
  return (passengersOf(id)[0] ?? addAccount(id, ['付款人'])[0]).id
}

export const trial: Trial = {
  async pay(payer) {
    const { app, choices } = payer
    const fromDate = chinaDay(Date.now() + choices.oneOf([3, 5, 7, 9, 11]) * DAY_MS)
    const trains = await app.trains.queryLeftTicket({ fromStation: '上海', toStation: '北京', fromDate, trainType: 'G' })
    const orderNo = await app.trains.createTrainOrder({
      ...choices.oneOf(trains!),
      isReturnParam: 0,
      contactName: '付款人',
      contactMobile: '13800000000',
      isChooseSeats: false,
      seatType: SEAT.second,
      passengerIds: [passengerOf(payer)],
      chooseSeats: '',
      chooseSleeper: '000',
    })
    const order = await vi.waitFor(async () => {
      const now = await app.trains.getOrderDetail(orderNo)
      expect(now.orderStatus).not.toBe(ORDER.holding)
      return now
    }, { timeout: 5000 })
    if (order.orderStatus === ORDER.unpaid)
      await payer.payOrder(paymentType => app.trains.createPayOrder({ paymentType, mvrxOrderNo: order.customerOrderNo, orderNo, payAmount: Number(order.totalAmount), orderType: PAY_FOR.order }))
  },
  check({ user }) {
    const orders = trainOrdersOf(user.id)
    const travels = orders.filter(({ status }) => status === ORDER.issuing || status === ORDER.booked)
    const paid = payments.all().filter(({ uid, area, state }) => uid === user.id && area === 'trainTickets' && state === 'paid')
    expect(travels.map(({ customerOrderNo }) => customerOrderNo).sort()).toEqual(paid.map(({ number }) => number).sort())
    expect(travels.length).toBeGreaterThan(0)
    // Asked twice, nobody sits on a train twice.
    const trains = travels.map(({ rides: [{ train }] }) => train.trainNo + train.fromDateTime)
    expect(new Set(trains).size).toBe(trains.length)
  },
}
