import type { SignedInRequest } from '../kernel'
import { Refusal } from '../refusal'

type PaymentOpener = (request: SignedInRequest) => unknown

const paymentOpeners = new Map<number, PaymentOpener>()

/**
 * Registers the function that opens payments for orders of one type. The app pays train tickets, goods and so on
 * through the same endpoint, and names the type in `orderType`.
 */
export function registerPaymentOpener(orderType: number, open: PaymentOpener): void {
  if (paymentOpeners.has(orderType))
    throw new Error(`two areas pay orders of type ${orderType}`)
  paymentOpeners.set(orderType, open)
}

export function openOrderPayment(request: SignedInRequest): unknown {
  const open = paymentOpeners.get(request.fields.number('orderType', 0))
  if (!open)
    throw new Refusal('订单类型有误', 400)
  return open(request)
}
