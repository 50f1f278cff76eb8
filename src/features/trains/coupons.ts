import type { UserCoupon } from '@/wire/bank'
import { shallowRef } from 'vue'
import { getUserCouponList } from '@/api/coupon'
import { useLoaded } from '@/frame/loaded'
import { COUPON_FOR } from '@/wire/bank'

const UNUSED = 0

/** Coupons of one type for an order: those that fit its fares, and the one that is used */
export function useCoupons(couponType: 1 | 2, fares: () => string) {
  const used = shallowRef<UserCoupon>()
  const { value: list, again } = useLoaded<UserCoupon[]>(
    async () => Number(fares()) ? getUserCouponList({ price: fares(), couponType, isUse: UNUSED, type: COUPON_FOR.train }) : [],
    { given: [] },
  )

  return {
    list,
    used,
    /** The order has changed: whatever was chosen may not fit any more. */
    restart() {
      used.value = undefined
      return again()
    },
  }
}

export type Coupons = ReturnType<typeof useCoupons>
