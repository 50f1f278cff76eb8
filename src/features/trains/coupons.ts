import type { UserCoupon } from '@/wire/bank'
import { shallowRef, watch } from 'vue'
import { getUserCouponList } from '@/api/coupon'
import { useLoaded } from '@/frame/loaded'
import { COUPON_FOR } from '@/wire/bank'

const UNUSED = 0

/** Coupons of one type for an order: those that fit its fares, and the one that is used */
export function useCoupons(couponType: 1 | 2, fares: () => string) {
  const used = shallowRef<UserCoupon>()
  /** The user has asked for the list, and reads why it doesn't come. */
  let isOpening = false
  const { value: list, face, again, anew } = useLoaded<UserCoupon[]>(
    async () => Number(fares()) ? getUserCouponList({ price: fares(), couponType, isUse: UNUSED, type: COUPON_FOR.train }, !isOpening) : [],
    { given: [] },
  )
  // A coupon that doesn't fit any more, or was used on another phone, takes nothing off.
  watch(list, (known = []) => {
    if (!known.some(({ id }) => id === used.value?.id))
      used.value = undefined
  }, { flush: 'sync' })

  return {
    /** Missing until it has been loaded: there may be coupons all the same. */
    list,
    face,
    used,
    open() {
      isOpening = true
      const loaded = again()
      isOpening = false
      return loaded
    },
    /** The order has changed: whatever was chosen may not fit any more. */
    restart: anew,
  }
}

export type Coupons = ReturnType<typeof useCoupons>
