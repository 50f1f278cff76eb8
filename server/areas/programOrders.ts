import type { Call, Extended, Routes } from '../kernel'
import type { OrderReply } from '@/wire/bank'
import { MONEY } from '@/wire/bank'
import { answerWith, paymentsFor } from '../bank/payments'
import { givenSum } from '../bank/sums'
import { Refusal } from '../refusal'

/** Services in the app keep their orders themselves; here they are only paid. */
const orders = paymentsFor<string>('programs', { paid() {} })

function open({ actor, fields }: Call, service: string, title: string, kind: number, sum: string): Extended<OrderReply> {
  const about = `${service} ${fields.text('orderNo', '')}`
  const isNamed = fields.has('orderNo')
  if (isNamed && orders.isPaid(actor.id, about))
    throw new Refusal('订单已支付')
  return answerWith(orders.open({ uid: actor.id, sum: givenSum(fields.text(sum)), title, kind, about, channel: fields.text('paymentType'), continues: isNamed }))
}

export function programOrders(route: Routes) {
  route.post('/qnlt/hotel/createAliPayOrder', (call): Extended<OrderReply> => open(call, 'hotel', '酒店订单', MONEY.travel, 'payAmount'))
  route.post('/externalPay/createAliPayOrder', (call): Extended<OrderReply> => open(call, 'idleGoods', '闲置商品', MONEY.shopping, 'finalPrice'))
}
