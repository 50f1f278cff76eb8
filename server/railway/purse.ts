import type { TrainOrderRecord, UsedCoupon } from '../world/trainOrders'

/** What tickets cost goes by these ways. */
export function useCoupon(_uid: number, id: number, _type: 1 | 2, _total: string): UsedCoupon {
  return { id, price: '0' }
}
export function giveBackCoupons(_order: Readonly<TrainOrderRecord>): void {}
export function giveBack(_order: Readonly<TrainOrderRecord>, _amount: string, _why: string): void {}
