import type { OrderReply, PaymentMethod } from '@/wire/bank'
import { openPageForResult } from '@/frame/navigation'

/**
 * "waiting": the server doesn't know yet; paying again continues the same order. "changed": the price has changed, and
 * the page should reload it. "closed": the time to pay was over, which the user has been told.
 */
export type PayOutcome = 'paid' | 'failed' | 'waiting' | 'cancelled' | 'changed' | 'closed'

export interface Bill {
  /** The kind of purchase, one of `PAYMENT_SPECIES`; the payment methods depend on it. */
  species: number
  /** In yuan */
  money: number | string
  /** Creates the order for the payment method that the user has chosen, and returns the server's whole response. */
  order: (paymentType: PaymentMethod) => Promise<OrderReply>
  /** Identifies what is bought, so that the app can detect that it was paid for meanwhile instead of creating a second order. */
  what?: string
  /** Colours of the payment sheet: "D" green, "B" membership, "G" gift */
  select_type?: 'D' | 'B' | 'G'
}

/**
 * Takes a payment: the user chooses a method, the order is created and paid. Resolves when the server has reported the
 * result. If it's still "waiting", the event 'paymentSettled' follows later.
 */
export async function pay(bill: Bill): Promise<PayOutcome> {
  const { species, money, select_type = 'D' } = bill
  return await openPageForResult<PayOutcome>('/pages/choose_payment/choose_payment', { species, money, select_type }, bill) ?? 'cancelled'
}
