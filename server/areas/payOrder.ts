import type { Routes } from '../kernel'
import { openOrderPayment } from '../bank/orderTypes'

/** Opens an order's payment and returns the data for the chosen payment method. */
export function orderPaymentRoutes(route: Routes) {
  route.post('/aliPay/createPayOrder', (request): unknown => openOrderPayment(request))
}
