import type { Call, Extended, Routes } from '../kernel'
import type { OrderReply } from '@/wire/bank'
import { MONEY } from '@/wire/bank'
import { answerWith, paymentsFor } from '../bank/payments'
import { givenSum } from '../bank/sums'

/** Services in the app keep their orders themselves; here they are only paid. */
const orders = paymentsFor<string>('programs', { paid() {} })

const open = ({ actor, fields }: Call, service: string, title: string, kind: number, sum: string): Extended<OrderReply> =>
  answerWith(orders.open({
    uid: actor.id,
    sum: givenSum(fields.text(sum)),
    title,
    kind,
    about: `${service} ${fields.text('orderNo', '')}`,
    channel: fields.text('paymentType'),
    continues: fields.has('orderNo'),
  }))

export function programOrders(route: Routes) {
  route.post('/qnlt/hotel/createAliPayOrder', (call): Extended<OrderReply> => open(call, 'hotel', '酒店订单', MONEY.travel, 'payAmount'))
  route.post('/externalPay/createAliPayOrder', (call): Extended<OrderReply> => open(call, 'idleGoods', '闲置商品', MONEY.shopping, 'finalPrice'))
}
