import type { SignedInRequest } from '../kernel'
import { Refusal } from '../refusal'

type PaymentOpener = (request: SignedInRequest) => unknown

const types = new Map<number, PaymentOpener>()

/**
 * Registers the function that opens the payment for orders of one `orderType`. A single endpoint serves the orders of
 * several areas.
 */
export function registerOrderType(orderType: number, open: PaymentOpener): void {
  if (types.has(orderType))
    throw new Error(`two areas pay orders of type ${orderType}`)
  types.set(orderType, open)
}

export function openOrderPayment(request: SignedInRequest): unknown {
  const open = types.get(request.fields.number('orderType', 0))
  if (!open)
    throw new Refusal('订单类型有误', 400)
  return open(request)
}
