import type { OrderReply, PayChannel } from '@/wire/bank'
import { askPage } from '@/frame/navigation'

/**
 * "waiting": the server doesn't know yet; paying again goes on with the same order. "changed": the price isn't the one
 * that was shown, and the page reads it anew. "closed": the time to pay was over, and the user has read so.
 */
export type PayOutcome = 'paid' | 'failed' | 'waiting' | 'cancelled' | 'changed' | 'closed'

export interface Bill {
  /** What is paid for, one of `SPECIES`: the server opens other channels for each. */
  species: number
  /** In yuan */
  money: number | string
  /** Creates the order for the channel that the user has chosen, and answers with the server's whole reply. */
  order: (paymentType: PayChannel) => Promise<OrderReply>
  /** Tells what is bought from anything else, where a second order for it would be a second purchase. */
  what?: string
  /** The look of the sheet: "D" green, "B" membership, "G" a present */
  select_type?: 'D' | 'B' | 'G'
}

/**
 * Takes money: the user chooses how to pay, the order is created and paid. Answers once the server has said what came of
 * it. An order that was left waiting tells of its end by `onNews('paymentSettled', …)`.
 */
export async function pay(bill: Bill): Promise<PayOutcome> {
  const { species, money, select_type = 'D' } = bill
  return await askPage<PayOutcome>('/pages/choose_payment/choose_payment', { species, money, select_type }, bill) ?? 'cancelled'
}
