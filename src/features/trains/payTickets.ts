import type { PayOutcome } from '../payment/pay'
import type { TrainPayment } from '@/wire/trains'
import { completeFreeOrder, createPayOrder } from '@/api/trains'
import { withLoadingMask } from '@/frame/overlays'
import { PAYMENT_SPECIES } from '@/wire/bank'
import { TRAIN_PAYMENT_TYPE } from '@/wire/trains'
import { pay } from '../payment/pay'

/** Pays for train tickets or for changing them. If nothing is due, only completes the order. */
export async function payTickets(bill: Omit<TrainPayment, 'paymentType' | 'payAmount'>, money: string): Promise<PayOutcome> {
  if (Number(money))
    return pay({ species: PAYMENT_SPECIES.train, money, order: paymentType => createPayOrder({ paymentType, ...bill, payAmount: Number(money) }) })
  await withLoadingMask(bill.orderType === TRAIN_PAYMENT_TYPE.change ? '改签中...' : '下单中...', completeFreeOrder(bill))
  return 'paid'
}
