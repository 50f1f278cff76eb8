import type { Routes } from '../kernel'
import { openOrder } from '../bank/orderTypes'

/** Answers what the chosen channel wants to know. */
export function payOrder(route: Routes) {
  route.post('/aliPay/createPayOrder', (call): unknown => openOrder(call))
}
