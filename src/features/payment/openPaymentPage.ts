import type { OrderReply, PaymentMethod } from '@/wire/bank'
import { openPageForResult } from '@/frame/navigation'

/**
 * The result of the payment page. "waiting": the server doesn't know yet whether the order is paid; paying again
 * continues the same order. "changed": the price has changed, and the page that asked for the payment should reload it.
 * "closed": the time to pay was over, which the user has been told.
 */
export type PayOutcome = 'paid' | 'failed' | 'waiting' | 'cancelled' | 'changed' | 'closed'

export interface Bill {
  /** The kind of purchase, one of `PAYMENT_SPECIES`; the payment methods depend on it. */
  species: number
  /** The amount in yuan */
  money: number | string
  /**
   * Creates the order on the server, for the payment method that the user has chosen. Returns the server's whole
   * response.
   */
  order: (paymentType: PaymentMethod) => Promise<OrderReply>
  /**
   * Identifies what is bought. If the user has already paid an earlier order for it, the app then notices instead of
   * creating a second order.
   */
  what?: string
  /**
   * Colour of the payment page's button. "D": green; "B": dark brown, for memberships; "G": gold, for friends'
   * memberships
   */
  select_type?: 'D' | 'B' | 'G'
}

/**
 * Opens the payment page, on which the user chooses a payment method and pays. Returns the result that the server has
 * reported. If that is still "waiting", the event `paymentSettled` follows later.
 */
export async function openPaymentPage(bill: Bill): Promise<PayOutcome> {
  const { species, money, select_type = 'D' } = bill
  return await openPageForResult<PayOutcome>('/pages/choose_payment/choose_payment', { species, money, select_type }, bill) ?? 'cancelled'
}
