import type { Call } from '../kernel'
import { Refusal } from '../refusal'

type Open = (call: Call) => unknown

const types = new Map<number, Open>()

/** Orders of several areas are paid by one request; each area joins with the `orderType` of its own. */
export function paysOrders(orderType: number, open: Open): void {
  if (types.has(orderType))
    throw new Error(`two areas pay orders of type ${orderType}`)
  types.set(orderType, open)
}

export function openOrder(call: Call): unknown {
  const open = types.get(call.fields.number('orderType', 0))
  if (!open)
    throw new Refusal('订单类型有误', 400)
  return open(call)
}
