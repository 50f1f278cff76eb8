import type { Routes } from '../kernel'
import { chargePointsPartOfOrders } from '../shop/paying'

/**
 * Pays orders of goods with points. This endpoint belongs to the main API, because the shop's own API has no access to
 * points.
 */
export function goodsPointsPaymentRoutes(route: Routes) {
  route.once.post('/kvt/payGoodsOrder', (request): void => chargePointsPartOfOrders(request))
}
