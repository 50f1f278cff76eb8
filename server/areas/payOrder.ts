import type { Routes } from '../kernel'
import { openOrderPayment } from '../bank/orderTypes'

/** Opens the payment for an order of any kind, and returns the data that the chosen payment app needs. */
export function orderPaymentRoutes(route: Routes) {
  route.post('/aliPay/createPayOrder', (request): unknown => openOrderPayment(request))
}
