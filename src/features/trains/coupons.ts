import type { UserCoupon } from '@/wire/bank'
import { shallowRef } from 'vue'
import { getUserCouponList } from '@/api/coupon'
import { COUPON_FOR } from '@/wire/bank'

const UNUSED = 0

/** Coupons of one type for an order: those that fit its fares, and the one that is used */
export function useCoupons(couponType: 1 | 2) {
  const list = shallowRef<UserCoupon[]>([])
  const used = shallowRef<UserCoupon>()
  let asked = 0

  return {
    list,
    used,
    /** The fares have changed: whatever was chosen may not fit any more. */
    async restart(fares: string) {
      const own = ++asked
      used.value = undefined
      const found = Number(fares) ? await getUserCouponList({ price: fares, couponType, isUse: UNUSED, type: COUPON_FOR.train }).catch(() => undefined) : []
      if (own === asked && found)
        list.value = found
    },
  }
}

export type Coupons = ReturnType<typeof useCoupons>
