import type { Read } from '@/common/read'
import { flag, id, key, list, maybe, number, oneOf, record, sum, text } from '@/common/read'

/** Trains and their tickets, as app and server tell each other of them. Days and times are China's. */

export const stationGroup = record({
  /** The letter that these stations begin with */
  name: text,
  stationCode: text,
  list: list(record({ cityName: text, stationName: key })),
})
export const hotCity = record({ cityName: key })
export const nearStation = record({ stationName: key, distance: text })
export const trainType = record({ type: key, name: text })
export type HotCity = Read<typeof hotCity>
export type StationGroup = Read<typeof stationGroup>
export type NearStation = Read<typeof nearStation>
export type TrainType = Read<typeof trainType>

/** Classes that the app knows; others have a name and a price. */
export const SEAT = { business: 1, first: 3, second: 4, none: 98 } as const

/** The seats of a row, before and behind the aisle, by class; nobody chooses one in others. */
export const SEAT_LETTERS: Readonly<Record<number, readonly [string, string]>> = {
  [SEAT.second]: ['ABC', 'DF'],
  [SEAT.first]: ['AC', 'DF'],
  [SEAT.business]: ['AC', 'F'],
}

export const berth = record({ sleeperType: id, sleeperTypeName: text, ticketPrice: sum })
const seatClass = record({
  seatType: id,
  seatTypeName: text,
  ticketPrice: sum,
  leftTicketNum: number,
  trainsType: number,
  /** Sleepers only; in no certain order */
  otherSeats: maybe(list(berth)),
})
export const trainListing = record({
  trainNo: text,
  trainCode: text,
  fromTime: text,
  toTime: text,
  fromStation: text,
  toStation: text,
  /** Where the train itself begins and ends */
  beginStation: text,
  endStation: text,
  /** "05:30" */
  runTime: text,
  /** Days between departure and arrival */
  arrive_days: number,
  fromDateTime: key,
  toDateTime: key,
  isSupportChooseSeat: flag,
  isSupportChooseSleeper: flag,
  Seats: list(seatClass),
})
/** A train that was chosen for a day */
export const chosenTrain = record({ ...trainListing.entries, postTime: key })
export type Berth = Read<typeof berth>
export type SeatClass = Read<typeof seatClass>
export type TrainListing = Read<typeof trainListing>
export type ChosenTrain = Read<typeof chosenTrain>

export const roundTrip = record({
  startDate: key,
  endDate: key,
  comeItem: trainListing,
  backItem: trainListing,
  startTitle: text,
  endTitle: text,
})
export type RoundTripChoice = Read<typeof roundTrip>

export const trainStop = record({ stationName: key, arriveTime: text, startTime: text, interval: text })
export type TrainStop = Read<typeof trainStop>

export const ORDER = { holding: 1, unpaid: 2, failed: 3, cancelled: 5, issuing: 7, booked: 8, unissued: 9, returned: 10 } as const
/** How far the latest change of an order's tickets is */
export const CHANGE = { holding: 0, unconfirmed: 1, issuing: 2, done: 3, none: 4 } as const
export const CHANGE_ORDER = { holding: 30, unconfirmed: 31, issuing: 32, failed: 33, done: 34 } as const
/** An own ticket in these states may be given back or changed. */
export const USABLE_TICKET: readonly number[] = [8, 22, 32, 35, 37]
/** A ticket that came by a change can still be given back. */
export const CHANGED_TICKET = 34
export const isReturnable = (status: number): boolean => status === CHANGED_TICKET || USABLE_TICKET.includes(status)

const trainTicket = record({
  passengerId: id,
  name: text,
  ticketTypeName: text,
  seatNo: text,
  seatTypeName: text,
  ticketPrice: maybe(sum),
  ticketStatus: number,
  ticketStatusName: text,
  ticketNo: text,
})
export type TrainTicket = Read<typeof trainTicket>

const ride = {
  trainCode: text,
  fromStation: text,
  toStation: text,
  fromDateTime: text,
  toDateTime: text,
  arrive_days: number,
  isSupportChooseSleeper: flag,
  /** The gate */
  ticketEntrance: text,
  trainTickets: list(trainTicket),
  stopover: list(trainStop),
}
export const changeOrder = record({ ...ride, chaNo: key, chaOrderStatus: number, unFinishedReason: text })
/** The way back of a round trip */
export const returnOrder = record({ ...ride, runTime: text })
export const trainOrder = record({
  ...ride,
  orderNo: key,
  customerOrderNo: text,
  orderStatus: number,
  orderStatusName: text,
  payLimitTime: text,
  payTime: text,
  totalAmount: maybe(sum),
  ticketAmount: maybe(sum),
  serviceFeeAmount: maybe(sum),
  voucherCouponAmount: maybe(sum),
  serviceCouponAmount: maybe(sum),
  insuranceAmount: maybe(sum),
  changePay: oneOf([CHANGE.holding, CHANGE.unconfirmed, CHANGE.issuing, CHANGE.done, CHANGE.none], CHANGE.none),
  changePayAmount: maybe(sum),
  runTime: text,
  unFinishedReason: text,
  trainChaOrder: list(changeOrder),
  returnOrder: maybe(returnOrder),
})
export type Ride = Pick<Read<typeof trainOrder>, keyof typeof ride>
export type ChangeOrder = Read<typeof changeOrder>
export type ReturnOrder = Read<typeof returnOrder>
export type TrainOrder = Read<typeof trainOrder>

const orderEntry = record({
  orderNo: key,
  mvrxOrderNo: text,
  orderStatus: number,
  orderStatusName: text,
  trainCode: text,
  fromStation: text,
  toStation: text,
  fromDateTime: text,
  toDateTime: text,
  userRealPayAmount: maybe(sum),
  /** 0: no ticket went back, 1: some did, 2: none is left */
  refundStatus: number,
  /** 0: no ticket was changed */
  changeTicket: number,
  /** There and back in one order */
  isReturn: flag,
})
export const orderPage = record({ records: list(orderEntry), total: number })
export type OrderPage = Read<typeof orderPage>
export type OrderEntry = Read<typeof orderEntry>

export const ADULT = '成人票'
export const CARD_TYPES = [
  { id: 1, title: '身份证' },
  { id: 3, title: '港澳居民来往内地通行证' },
  { id: 4, title: '台湾居民来往大陆通行证' },
] as const
export const PASSENGER_TYPES = [ADULT, '儿童票', '学生票'] as const
/** An order for the same train has to be paid or cancelled first; the answer holds its number. */
export const UNPAID_ORDER = 902
/** 12306 wants a text message from the passenger first; the answer holds what it has to say. */
export const SMS_CHECK = 901

export const frequentPassenger = record({
  id,
  name: text,
  passengerType: number,
  passengerTypeName: text,
  cardType: number,
  cardTypeName: text,
  cardNo: text,
  mobile: text,
  serialNumber: number,
  /** 1: name and document have been checked. */
  identityVerifyStatus: number,
})
export const trainAccountState = record({ flag, trainAccount: text })
export type FrequentPassenger = Read<typeof frequentPassenger>
export type TrainAccountState = Read<typeof trainAccountState>

export interface PassengerChange extends Pick<FrequentPassenger, 'passengerType' | 'name' | 'cardNo' | 'serialNumber' | 'mobile' | 'cardType'> {
  /** null: a new one */
  id: number | null
}

const seats = {
  trainCode: key,
  fromStation: key,
  toStation: key,
  fromDateTime: key,
  toDateTime: text,
  isChooseSeats: flag,
  seatType: id,
  passengerIds: list(id),
  /** "1A2F" */
  chooseSeats: text,
  /**
   * How many berths of each kind, a digit each: by `sleeperType` when one train is booked,
   * in the order of the kinds for round trips and changes
   */
  chooseSleeper: text,
}
export const seatRequest = record(seats)
export const trainOrderRequest = record({
  ...seats,
  /** 1: `returnOrderRequest` holds the way back. */
  isReturnParam: number,
  contactName: text,
  contactMobile: text,
  trainAmount: maybe(number),
  voucherCouponId: maybe(id),
  serviceCouponId: maybe(id),
  returnOrderRequest: maybe(seatRequest),
})
export const changeRequest = record({ ...seats, isReturnParam: number, mvrxOrderNo: key, ticketNos: list(key) })
export type SeatRequest = Read<typeof seatRequest>
export type TrainOrderRequest = Read<typeof trainOrderRequest>
export type ChangeRequest = Read<typeof changeRequest>

/** What a payment is for */
export const PAY_FOR = { order: 1, change: 2 } as const

export interface TrainPayment {
  paymentType: string
  mvrxOrderNo: string
  orderNo: string
  payAmount: number
  orderType: typeof PAY_FOR[keyof typeof PAY_FOR]
}
