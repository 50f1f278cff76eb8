import type { PayOutcome } from '../payment/openPaymentPage'
import type { TrainPayment } from '@/wire/trains'
import { completeFreeOrder, createPayOrder } from '@/api/trains'
import { withLoadingMask } from '@/frame/overlays'
import { PAYMENT_SPECIES } from '@/wire/bank'
import { TRAIN_PAYMENT_TYPE } from '@/wire/trains'
import { openPaymentPage } from '../payment/openPaymentPage'

/**
 * Opens the payment page for train tickets or for changing them, and returns the result. If nothing is due, completes
 * the order without a payment.
 */
export async function payTickets(bill: Omit<TrainPayment, 'paymentType' | 'payAmount'>, money: string): Promise<PayOutcome> {
  if (Number(money))
    return openPaymentPage({ species: PAYMENT_SPECIES.train, money, order: paymentType => createPayOrder({ paymentType, ...bill, payAmount: Number(money) }) })
  await withLoadingMask(bill.orderType === TRAIN_PAYMENT_TYPE.change ? '改签中...' : '下单中...', completeFreeOrder(bill))
  return 'paid'
}
