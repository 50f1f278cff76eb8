import type { Ride, TrainOrderRecord } from '../world/trains'
import type { SeatRequest } from '@/wire/trains'
import { chinaDay } from '@/common/time/china'
import { DAY_MS } from '@/common/time/time'
import { ORDER, SEAT } from '@/wire/trains'
import { now } from '../clock'
import { book } from '../trains/booking'
import { withTickets } from '../trains/order'
import { addAccount } from '../trains/passengers'
import { TICKET } from '../trains/states'
import { trainsBetween } from '../trains/timetable'
import { trainOrderByNumber, trainOrders } from '../world/trains'

/** Who travels often, so that the pages have something to show */
const TRAVELLER = 1

function wish(from: string, to: string, days: number, passengerIds: number[]): SeatRequest {
  const train = trainsBetween(from, to, chinaDay(now() + days * DAY_MS))
    .find(({ Seats: [first] }) => first.seatType === SEAT.second && first.leftTicketNum >= passengerIds.length)!
  return { ...train, isChooseSeats: true, seatType: SEAT.second, passengerIds, chooseSeats: '1A1C2F'.slice(0, passengerIds.length * 2), chooseSleeper: '' }
}

/** An order that has come to its end, under a number that stays the same */
function settle(number: string, orderNo: string, status: number, ticket: number): void {
  const [order] = trainOrderByNumber(orderNo)
  const fields: Partial<TrainOrderRecord> = { orderNo: number, status, paidAt: status === ORDER.booked ? now() - DAY_MS : 0 }
  trainOrders.change(order.id, { ...fields, rides: order.rides.map((ride: Ride) => withTickets(ride, ticket)) })
}

export function seedTrains(): void {
  const ids = addAccount(TRAVELLER, ['陈雨', '林晓峰', '欧阳慧敏']).map(({ id }) => id)
  const contact = { contactName: '陈雨', contactMobile: '13800000001', isReturnParam: 0 }
  settle('T1', book(TRAVELLER, { ...contact, ...wish('杭州', '北京', 9, ids.slice(0, 2)) }), ORDER.booked, TICKET.booked)
  settle('T2', book(TRAVELLER, { ...contact, ...wish('上海', '杭州', 3, ids.slice(2)) }), ORDER.cancelled, TICKET.cancelled)
  const there = wish('杭州', '厦门', 11, ids.slice(0, 1))
  settle('T3', book(TRAVELLER, { ...contact, ...there, isReturnParam: 1, returnOrderRequest: wish('厦门', '杭州', 13, ids.slice(0, 1)) }), ORDER.booked, TICKET.booked)
}
