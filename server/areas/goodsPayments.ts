import type { Routes } from '../kernel'
import { payPoints } from '../shop/paying'

/** The main server holds the points: it takes them, and the shop learns it from there alone. */
export function goodsPayments(route: Routes) {
  route.once.post('/kvt/payGoodsOrder', (call): void => payPoints(call))
}
