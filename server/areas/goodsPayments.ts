import type { Routes } from '../kernel'
import { payOrdersWithPoints } from '../shop/paying'

/** Pays for goods with points. It's on the main server, because the shop has no access to points. */
export function goodsPaymentsRoutes(route: Routes) {
  route.once.post('/kvt/payGoodsOrder', (request): void => payOrdersWithPoints(request))
}
