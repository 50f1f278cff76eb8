/*
 * Creates three sample train orders for one user through the normal booking code, then forces each
 * into its final state. `createSeatRequest` looks up a suitable train in the timetable,
 * `createTrainOrder` turns the request into an order and returns its number, and `setOrderStatus`
 * uses that number to find and rewrite the record.
 */
import type { Ride, TrainOrderRecord } from '../world/trains'
import type { TrainSeatRequest } from '@/wire/trains'
import { formatChinaDate } from '@/common/time/china'
import { DAY_MS } from '@/common/time/time'
import { SEAT_TYPE, TRAIN_ORDER_STATUS } from '@/wire/trains'
import { now } from '../clock'
import { createTrainOrder } from '../trains/booking'
import { copyRideWithTicketStatus } from '../trains/orderState'
import { linkSampleRailAccount } from '../trains/passengers'
import { TICKET_STATUS } from '../trains/states'
import { trainsBetween } from '../trains/timetable'
import { trainOrderByNumber, trainOrders } from '../world/trains'

/** Id of the user who owns the train orders in the test data */
const TRAVELLER = 1

function createSeatRequest(from: string, to: string, days: number, passengerIds: number[]): TrainSeatRequest {
  // Takes the first train whose first listed seat type is second class with enough tickets left.
  // The route needs such a train on that day, as there is no fallback.
  const train = trainsBetween(from, to, formatChinaDate(now() + days * DAY_MS))
    .find(({ Seats: [first] }) => first.seatType === SEAT_TYPE.second && first.leftTicketNum >= passengerIds.length)!
  // Each seat takes two characters, so two passengers get `1A1C`. The string covers at most three
  // passengers.
  return { ...train, isChooseSeats: true, seatType: SEAT_TYPE.second, passengerIds, chooseSeats: '1A1C2F'.slice(0, passengerIds.length * 2), chooseSleeper: '' }
}

/**
 * Puts a new order into the given state at once, and gives it a short number that is the same in every seeded world.
 */
function setOrderStatus(number: string, orderNo: string, status: number, ticket: number): void {
  // The lookup has to use the generated number, because the change below replaces it with the
  // short one.
  const [order] = trainOrderByNumber(orderNo)
  const fields: Partial<TrainOrderRecord> = { orderNo: number, status, paidAt: status === TRAIN_ORDER_STATUS.booked ? now() - DAY_MS : 0 }
  // The tickets in each ride have a status of their own, which has to change along with that of
  // the order.
  trainOrders.change(order.id, { ...fields, rides: order.rides.map((ride: Ride) => copyRideWithTicketStatus(ride, ticket)) })
}

export function seedTrainOrders(): void {
  const ids = linkSampleRailAccount(TRAVELLER, ['陈雨', '林晓峰', '欧阳慧敏']).map(({ id }) => id)
  const contact = { contactName: '陈雨', contactMobile: '13800000001', isReturnParam: 0 }
  setOrderStatus('T1', createTrainOrder(TRAVELLER, { ...contact, ...createSeatRequest('杭州', '北京', 9, ids.slice(0, 2)) }), TRAIN_ORDER_STATUS.booked, TICKET_STATUS.booked)
  setOrderStatus('T2', createTrainOrder(TRAVELLER, { ...contact, ...createSeatRequest('上海', '杭州', 3, ids.slice(2)) }), TRAIN_ORDER_STATUS.cancelled, TICKET_STATUS.cancelled)
  const there = createSeatRequest('杭州', '厦门', 11, ids.slice(0, 1))
  // `isReturnParam` stands after the spread of `contact`, so that 1 replaces its 0. The same
  // passenger leaves in 11 days and returns in 13.
  setOrderStatus('T3', createTrainOrder(TRAVELLER, { ...contact, ...there, isReturnParam: 1, returnOrderRequest: createSeatRequest('厦门', '杭州', 13, ids.slice(0, 1)) }), TRAIN_ORDER_STATUS.booked, TICKET_STATUS.booked)
}
