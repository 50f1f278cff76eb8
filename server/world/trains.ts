import type { Stored } from './collection'
import type { TrainListing } from '@/wire/trains'
import { defineCollection } from './collection'

/** A passenger's ticket. Amounts are exact decimal texts in yuan. */
export interface TicketRecord {
  ticketNo: string
  passengerId: number
  name: string
  ticketTypeName: string
  seatTypeName: string
  seatNo: string
  price: string
  /** The price minus this ticket's part of the coupon's discount */
  paid: string
  status: number
}

/** Tickets for one train */
export interface Ride {
  train: Omit<TrainListing, 'Seats'>
  seatType: number
  tickets: TicketRecord[]
}

export interface TicketChange extends Ride {
  chaNo: string
  status: number
  reason: string
  /** Numbers of the replaced tickets */
  ticketNos: string[]
  /** What the new tickets cost more than the old ones. If negative, the difference is refunded. */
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
  /** Idempotency key of the request that created the order */
  requestId: string
  status: number
  reason: string
  contactName: string
  contactMobile: string
  /** When the order was created, in milliseconds */
  made: number
  payLimit: number
  paidAt: number
  fees: string
  voucher?: UsedCoupon
  service?: UsedCoupon
  /** The trains of the order: one, or two for a round trip */
  rides: Ride[]
  changes: TicketChange[]
}

export const trainOrders = defineCollection<TrainOrderRecord>('trainOrders')
export const trainOrdersOf = trainOrders.index(({ uid }) => uid)
export const trainOrderByNumber = trainOrders.index(({ orderNo }) => orderNo)

export interface RailAccount extends Stored {
  uid: number
  /** The name of the user's account at the railway */
  trainAccount: string
}

export const railAccounts = defineCollection<RailAccount>('railAccounts')
export const railAccountsOf = railAccounts.index(({ uid }) => uid)

export interface RailPassenger extends Stored {
  uid: number
  /** The railway account that the passenger belongs to */
  trainAccount: string
  passengerType: number
  name: string
  cardType: number
  cardNo: string
  mobile: string
  serialNumber: number
  identityVerifyStatus: number
}

export const railPassengers = defineCollection<RailPassenger>('railPassengers')
export const railPassengersOf = railPassengers.index(({ uid }) => uid)

/** A code that a passenger must send to the railway by text message, to prove the telephone number */
export interface SmsCheck extends Stored {
  uid: number
  mobile: string
  code: string
  sent: boolean
}

export const smsChecks = defineCollection<SmsCheck>('smsChecks')

/** Settings for trying out how the railway behaves */
export interface RailSettings extends Stored {
  /** How long each step at the railway takes */
  stepMs: number
  /** The step that fails next time: reserving seats ("hold"), issuing tickets or a refund */
  fails: '' | 'hold' | 'issue' | 'refund'
}

export const railSettings = defineCollection<RailSettings>('railSettings')
