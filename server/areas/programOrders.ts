/*
 * Opens payments for hotel and second-hand orders that mini programs manage. Both routes go
 * through `openPayment`, which differs only in the service, title, category and the name of the
 * field that holds the amount.
 */
import type { ExtendedReply, Routes, SignedInRequest } from '../kernel'
import type { OrderReply } from '@/wire/bank'
import { MONEY_CATEGORIES } from '@/wire/bank'
import { ensurePositiveAmount } from '../bank/amounts'
import { registerPaymentHandlers, toOpenedPaymentReply } from '../bank/payments'
import { Refusal } from '../refusal'

/**
 * Takes payments for orders in mini programs. The mini programs manage the orders, so there is nothing to do here after
 * a payment.
 */
const programPayments = registerPaymentHandlers<string>('programs', { paid() {} })

/**
 * `sum` is the name of a request field, not an amount: "payAmount" for hotels, "finalPrice" for
 * goods.
 */
function openPayment({ actor, fields }: SignedInRequest, service: string, title: string, kind: number, sum: string): ExtendedReply<OrderReply> {
  // The service is part of the key, so order 17 of a hotel ("hotel 17") can't be mistaken for
  // order 17 of the goods ("idleGoods 17").
  const about = `${service} ${fields.text('orderNo', '')}`
  const isNamed = fields.has('orderNo')
  // Without an order number, all of a user's payments for a service would share one key, and the
  // first paid one would block the rest. So only named orders are checked.
  if (isNamed && programPayments.isPaid(actor.id, about))
    throw new Refusal('订单已支付')
  return toOpenedPaymentReply(programPayments.open({ uid: actor.id, sum: ensurePositiveAmount(fields.text(sum)), title, kind, about, channel: fields.text('paymentType'), continues: isNamed }))
}

export function miniProgramPaymentRoutes(route: Routes) {
  route.post('/qnlt/hotel/createAliPayOrder', (request): ExtendedReply<OrderReply> => openPayment(request, 'hotel', '酒店订单', MONEY_CATEGORIES.travel, 'payAmount'))
  route.post('/externalPay/createAliPayOrder', (request): ExtendedReply<OrderReply> => openPayment(request, 'idleGoods', '闲置商品', MONEY_CATEGORIES.shopping, 'finalPrice'))
}
