import type { PayOutcome } from '../payment/pay'
import type { TrainPayment } from '@/wire/trains'
import { createPayOrder, settleOrder } from '@/api/trains'
import { whileLoading } from '@/frame/overlays'
import { SPECIES } from '@/wire/bank'
import { PAY_FOR } from '@/wire/trains'
import { pay } from '../payment/pay'

/** Pays for tickets, or for a change of some. Where nothing is due the server settles the order at once. */
export async function payTickets(bill: Omit<TrainPayment, 'paymentType' | 'payAmount'>, money: string): Promise<PayOutcome> {
  if (Number(money))
    return pay({ species: SPECIES.train, money, order: paymentType => createPayOrder({ paymentType, ...bill, payAmount: Number(money) }) })
  await whileLoading(bill.orderType === PAY_FOR.change ? '改签中...' : '下单中...', settleOrder(bill))
  return 'paid'
}
