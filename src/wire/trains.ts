import type { Infer } from '@/common/schema'
import { amount, flag, id, key, list, number, oneOfOrDefault, optional, record, text } from '@/common/schema'

/** Data of train searches, tickets and orders. All dates and times are in China time. */

export const stationGroup = record({
  /** The first letter, in pinyin, of the cities that these stations belong to */
  name: text,
  stationCode: text,
  list: list(record({ cityName: text, stationName: key })),
})
export const hotCity = record({ cityName: key })
export const nearStation = record({ stationName: key, distance: text })
export const trainType = record({ type: key, name: text })
export type HotCity = Infer<typeof hotCity>
export type StationGroup = Infer<typeof stationGroup>
export type NearStation = Infer<typeof nearStation>
export type TrainType = Infer<typeof trainType>

/** The numbers of seat types with special rules: passengers can choose their seat, or have none and stand (`none`). */
export const SEAT_TYPE = { business: 1, first: 3, second: 4, none: 98 } as const

/** The letters of the seats in a row, on both sides of the aisle, for seat types that let passengers choose a seat */
export const SEAT_LETTERS: Readonly<Record<number, readonly [string, string]>> = {
  [SEAT_TYPE.second]: ['ABC', 'DF'],
  [SEAT_TYPE.first]: ['AC', 'DF'],
  [SEAT_TYPE.business]: ['AC', 'F'],
}

export const berth = record({ sleeperType: id, sleeperTypeName: text, ticketPrice: amount })
const seatClass = record({
  seatType: id,
  seatTypeName: text,
  ticketPrice: amount,
  leftTicketNum: number,
  trainsType: number,
  /** The kinds of berths with their prices, unsorted; missing for seats */
  otherSeats: optional(list(berth)),
})
export const trainListing = record({
  trainNo: text,
  trainCode: text,
  fromTime: text,
  toTime: text,
  fromStation: text,
  toStation: text,
  /** Where the train itself starts and ends, which may be beyond the passenger's journey */
  beginStation: text,
  endStation: text,
  /** The duration of the journey, such as "05:30" */
  runTime: text,
  /** How many days after the departure the train arrives; 0 for the same day */
  arrive_days: number,
  fromDateTime: key,
  toDateTime: key,
  isSupportChooseSeat: flag,
  isSupportChooseSleeper: flag,
  Seats: list(seatClass),
})
/** A train that the user has selected, with the date of travel in `postTime` */
export const chosenTrain = record({ ...trainListing.entries, postTime: key })
export type Berth = Infer<typeof berth>
export type SeatClass = Infer<typeof seatClass>
export type TrainListing = Infer<typeof trainListing>
export type ChosenTrain = Infer<typeof chosenTrain>

export const roundTrip = record({
  startDate: key,
  endDate: key,
  comeItem: trainListing,
  backItem: trainListing,
  startTitle: text,
  endTitle: text,
})
export type RoundTripChoice = Infer<typeof roundTrip>

export const trainStop = record({ stationName: key, arriveTime: text, startTime: text, interval: text })
export type TrainStop = Infer<typeof trainStop>

export const TRAIN_ORDER_STATUS = { holding: 1, unpaid: 2, failed: 3, cancelled: 5, issuing: 7, booked: 8, unissued: 9, returned: 10 } as const
/** The state of an order's latest change of tickets to another train */
export const TICKET_CHANGE_STATE = { holding: 0, unconfirmed: 1, issuing: 2, done: 3, none: 4 } as const
export const CHANGE_ORDER_STATUS = { holding: 30, unconfirmed: 31, issuing: 32, failed: 33, done: 34 } as const
/** The states in which a ticket can be returned, or changed to another train */
export const VALID_TICKET_STATES: readonly number[] = [8, 22, 32, 35, 37]
/** The state of a ticket that replaces an earlier one after a change. It can be returned, but not changed again. */
export const CHANGED_TICKET = 34
export const isRefundableTicketStatus = (status: number): boolean => status === CHANGED_TICKET || VALID_TICKET_STATES.includes(status)

const trainTicket = record({
  passengerId: id,
  name: text,
  ticketTypeName: text,
  seatNo: text,
  seatTypeName: text,
  ticketPrice: optional(amount),
  ticketStatus: number,
  ticketStatusName: text,
  ticketNo: text,
})
export type TrainTicket = Infer<typeof trainTicket>

const journeyFields = {
  trainCode: text,
  fromStation: text,
  toStation: text,
  fromDateTime: text,
  toDateTime: text,
  arrive_days: number,
  isSupportChooseSleeper: flag,
  /** The gate at the station where passengers board; empty until it is known */
  ticketEntrance: text,
  trainTickets: list(trainTicket),
  stopover: list(trainStop),
}
export const changeOrder = record({ ...journeyFields, chaNo: key, chaOrderStatus: number, unFinishedReason: text })
/** The return journey in an order for a round trip */
export const returnOrder = record({ ...journeyFields, runTime: text })
export const trainOrder = record({
  ...journeyFields,
  orderNo: key,
  customerOrderNo: text,
  orderStatus: number,
  orderStatusName: text,
  payLimitTime: text,
  payTime: text,
  totalAmount: optional(amount),
  ticketAmount: optional(amount),
  serviceFeeAmount: optional(amount),
  voucherCouponAmount: optional(amount),
  serviceCouponAmount: optional(amount),
  insuranceAmount: optional(amount),
  changePay: oneOfOrDefault([TICKET_CHANGE_STATE.holding, TICKET_CHANGE_STATE.unconfirmed, TICKET_CHANGE_STATE.issuing, TICKET_CHANGE_STATE.done, TICKET_CHANGE_STATE.none], TICKET_CHANGE_STATE.none),
  changePayAmount: optional(amount),
  runTime: text,
  unFinishedReason: text,
  trainChaOrder: list(changeOrder),
  returnOrder: optional(returnOrder),
})
export type TrainJourney = Pick<Infer<typeof trainOrder>, keyof typeof journeyFields>
export type ChangeOrder = Infer<typeof changeOrder>
export type ReturnOrder = Infer<typeof returnOrder>
export type TrainOrder = Infer<typeof trainOrder>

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
  userRealPayAmount: optional(amount),
  /** How many of the order's tickets were returned: 0 none, 1 some, 2 all */
  refundStatus: number,
  /** How many times tickets of this order were changed to another train */
  changeTicket: number,
  /** Whether the order is for a round trip */
  isReturn: flag,
})
export const orderPage = record({ records: list(orderEntry), total: number })
export type OrderPage = Infer<typeof orderPage>
export type OrderEntry = Infer<typeof orderEntry>

export const ADULT = '成人票'
export const CARD_TYPES = [
  { id: 1, title: '身份证' },
  { id: 3, title: '港澳居民来往内地通行证' },
  { id: 4, title: '台湾居民来往大陆通行证' },
] as const
export const PASSENGER_TYPES = [ADULT, '儿童票', '学生票'] as const
/**
 * The error code when a passenger already has an unpaid order for the same train. The response contains that order's
 * number.
 */
export const UNPAID_ORDER_EXISTS = 902
/**
 * The error code when a passenger's telephone number must be verified first, by a text message to the railway. The
 * response contains the text to send.
 */
export const SMS_VERIFICATION_REQUIRED = 901

/** The `identityVerifyStatus` of passengers whose name and document the railway has verified */
export const IDENTITY_VERIFIED = 1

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
  /** `IDENTITY_VERIFIED` or 0 */
  identityVerifyStatus: number,
})
export const trainAccountState = record({ flag, trainAccount: text })
export type FrequentPassenger = Infer<typeof frequentPassenger>
export type TrainAccountState = Infer<typeof trainAccountState>

export interface PassengerChange extends Pick<FrequentPassenger, 'passengerType' | 'name' | 'cardNo' | 'serialNumber' | 'mobile' | 'cardType'> {
  /** The id of the passenger to change; null to add a new one */
  id: number | null
}

const seatFields = {
  trainCode: key,
  fromStation: key,
  toStation: key,
  fromDateTime: key,
  toDateTime: text,
  isChooseSeats: flag,
  seatType: id,
  passengerIds: list(id),
  /** The chosen seats, such as "1A2F" for seat A in the first row and seat F in the second */
  chooseSeats: text,
  /**
   * How many berths of each kind are wanted, with one digit for each kind, such as "102". The digits are in the order
   * of `sleeperType` for a single train, and in the displayed order for round trips and ticket changes.
   */
  chooseSleeper: text,
}
export const trainSeatRequest = record(seatFields)
export const trainOrderRequest = record({
  ...seatFields,
  /** 1: the order is for a round trip; `returnOrderRequest` contains the return journey. */
  isReturnParam: number,
  contactName: text,
  contactMobile: text,
  trainAmount: optional(number),
  voucherCouponId: optional(id),
  serviceCouponId: optional(id),
  returnOrderRequest: optional(trainSeatRequest),
})
export const changeRequest = record({ ...seatFields, isReturnParam: number, mvrxOrderNo: key, ticketNos: list(key) })
export type TrainSeatRequest = Infer<typeof trainSeatRequest>
export type TrainOrderRequest = Infer<typeof trainOrderRequest>
export type ChangeRequest = Infer<typeof changeRequest>

/** What a train payment is for: new tickets, or the change of tickets to another train */
export const TRAIN_PAYMENT_TYPE = { order: 1, change: 2 } as const

export interface TrainPayment {
  paymentType: string
  mvrxOrderNo: string
  orderNo: string
  payAmount: number
  orderType: typeof TRAIN_PAYMENT_TYPE[keyof typeof TRAIN_PAYMENT_TYPE]
}
