import type { Stored } from './collection'
import type { TrainListing } from '@/wire/trains'
import { collection } from './collection'

/** Sums are exact texts in yuan. */
export interface HeldTicket {
  ticketNo: string
  passengerId: number
  name: string
  ticketTypeName: string
  seatTypeName: string
  seatNo: string
  price: string
  /** Of the price, without what a coupon took off */
  paid: string
  status: number
}

/** Some tickets for one train */
export interface Ride {
  train: Omit<TrainListing, 'Seats'>
  seatType: number
  tickets: HeldTicket[]
}

export interface TicketChange extends Ride {
  chaNo: string
  status: number
  reason: string
  /** The tickets that it takes the place of */
  ticketNos: string[]
  /** To be paid for it */
  due: string
  payLimit: number
}

export interface UsedCoupon {
  id: number
  price: string
}

export interface TrainOrderRecord extends Stored {
  uid: number
  orderNo: string
  customerOrderNo: string
  /** The number of the request that made it */
  requestId: string
  status: number
  reason: string
  contactName: string
  contactMobile: string
  /** Milliseconds */
  made: number
  payLimit: number
  paidAt: number
  fees: string
  voucher?: UsedCoupon
  service?: UsedCoupon
  /** Two for a round trip */
  rides: Ride[]
  changes: TicketChange[]
}

export const trainOrders = collection<TrainOrderRecord>('trainOrders')
export const trainOrdersOf = trainOrders.index(({ uid }) => uid)
export const trainOrderByNumber = trainOrders.index(({ orderNo }) => orderNo)

export interface RailAccount extends Stored {
  uid: number
  /** Its name there */
  trainAccount: string
}

export const railAccounts = collection<RailAccount>('railAccounts')
export const railAccountsOf = railAccounts.index(({ uid }) => uid)

export interface RailPassenger extends Stored {
  uid: number
  /** The account that knows them */
  trainAccount: string
  passengerType: number
  name: string
  cardType: number
  cardNo: string
  mobile: string
  serialNumber: number
  identityVerifyStatus: number
}

export const railPassengers = collection<RailPassenger>('railPassengers')
export const railPassengersOf = railPassengers.index(({ uid }) => uid)

/** A text message that the railway wants from a passenger's telephone */
export interface SmsCheck extends Stored {
  uid: number
  mobile: string
  code: string
  sent: boolean
}

export const smsChecks = collection<SmsCheck>('smsChecks')

/** How trains behave while something is tried out */
export interface RailSettings extends Stored {
  /** So long takes each step at the railway. */
  stepMs: number
  /** The next step of this kind fails. */
  fails: '' | 'hold' | 'issue' | 'refund'
}

export const railSettings = collection<RailSettings>('railSettings')
