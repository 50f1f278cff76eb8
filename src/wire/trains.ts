import type { Infer } from '@/common/schema'
import { amount, flag, id, key, list, number, oneOf, optional, record, text } from '@/common/schema'

/** Train tickets. All dates and times are in China time. */

export const stationGroup = record({
  /** The first letter of these stations */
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

/** Seat types with a special treatment; others have only a name and a price. */
export const SEAT_TYPE = { business: 1, first: 3, second: 4, none: 98 } as const

/** The seats of a row on both sides of the aisle, for seat types that allow choosing one */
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
  /** Only for sleepers; unsorted */
  otherSeats: optional(list(berth)),
})
export const trainListing = record({
  trainNo: text,
  trainCode: text,
  fromTime: text,
  toTime: text,
  fromStation: text,
  toStation: text,
  /** The first and last station of the whole train */
  beginStation: text,
  endStation: text,
  /** Duration, such as "05:30" */
  runTime: text,
  /** The number of days between departure and arrival */
  arrive_days: number,
  fromDateTime: key,
  toDateTime: key,
  isSupportChooseSeat: flag,
  isSupportChooseSleeper: flag,
  Seats: list(seatClass),
})
/** A selected train with its date */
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
/** The state of the latest ticket change */
export const TICKET_CHANGE_STATE = { holding: 0, unconfirmed: 1, issuing: 2, done: 3, none: 4 } as const
export const CHANGE_ORDER_STATUS = { holding: 30, unconfirmed: 31, issuing: 32, failed: 33, done: 34 } as const
/** States in which a ticket can be refunded or changed */
export const VALID_TICKET_STATES: readonly number[] = [8, 22, 32, 35, 37]
/** A changed ticket, which can still be refunded but not changed again */
export const CHANGED_TICKET = 34
export const isRefundable = (status: number): boolean => status === CHANGED_TICKET || VALID_TICKET_STATES.includes(status)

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
  /** The ticket gate */
  ticketEntrance: text,
  trainTickets: list(trainTicket),
  stopover: list(trainStop),
}
export const changeOrder = record({ ...journeyFields, chaNo: key, chaOrderStatus: number, unFinishedReason: text })
/** The return journey of a round trip */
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
  changePay: oneOf([TICKET_CHANGE_STATE.holding, TICKET_CHANGE_STATE.unconfirmed, TICKET_CHANGE_STATE.issuing, TICKET_CHANGE_STATE.done, TICKET_CHANGE_STATE.none], TICKET_CHANGE_STATE.none),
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
  /** 0: none, 1: some, 2: all tickets were refunded */
  refundStatus: number,
  /** 0: no ticket was changed */
  changeTicket: number,
  /** Whether it is a round trip */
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
/** Another order for the same train must be paid or cancelled first; the response contains its number. */
export const UNPAID_ORDER_EXISTS = 902
/** The passenger must first send a text message to 12306; the response contains its text. */
export const SMS_VERIFICATION_REQUIRED = 901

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
  /** 1: name and document are verified. */
  identityVerifyStatus: number,
})
export const trainAccountState = record({ flag, trainAccount: text })
export type FrequentPassenger = Infer<typeof frequentPassenger>
export type TrainAccountState = Infer<typeof trainAccountState>

export interface PassengerChange extends Pick<FrequentPassenger, 'passengerType' | 'name' | 'cardNo' | 'serialNumber' | 'mobile' | 'cardType'> {
  /** null for a new passenger */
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
  /** Such as "1A2F" */
  chooseSeats: text,
  /**
   * The number of berths of each kind, one digit each: by `sleeperType` for a single train, in the listed order for
   * round trips and changes
   */
  chooseSleeper: text,
}
export const trainSeatRequest = record(seatFields)
export const trainOrderRequest = record({
  ...seatFields,
  /** 1: `returnOrderRequest` contains the return journey. */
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

/** What a payment is for: tickets or a change */
export const TRAIN_PAYMENT_TYPE = { order: 1, change: 2 } as const

export interface TrainPayment {
  paymentType: string
  mvrxOrderNo: string
  orderNo: string
  payAmount: number
  orderType: typeof TRAIN_PAYMENT_TYPE[keyof typeof TRAIN_PAYMENT_TYPE]
}
