import type { UserCoupon } from '@/wire/bank'
import { shallowRef, watch } from 'vue'
import { getUserCouponList } from '@/api/coupon'
import { useRequest } from '@/frame/useRequest'
import { COUPON_TYPE } from '@/wire/bank'

const UNUSED = 0

/** The user's coupons of one type that apply to an order with these fares, and the selected one */
export function useCoupons(couponType: 1 | 2, fares: () => string) {
  const selectedCoupon = shallowRef<UserCoupon>()
  /** Whether the user has just opened the list of coupons. Only then the request may show an error. */
  let isOpening = false
  const { value: list, loadState, reload, restart } = useRequest<UserCoupon[]>(
    async () => Number(fares()) ? getUserCouponList({ price: fares(), couponType, isUse: UNUSED, type: COUPON_TYPE.train }, !isOpening) : [],
    { initial: [] },
  )
  // Deselects a coupon that is missing in the new list: it no longer applies, or was used on another device.
  watch(list, (known = []) => {
    if (!known.some(({ id }) => id === selectedCoupon.value?.id))
      selectedCoupon.value = undefined
  }, { flush: 'sync' })

  return {
    /** The coupons that apply. Undefined while `restart` loads them, which doesn't mean that there are none. */
    list,
    loadState,
    selectedCoupon,
    open() {
      isOpening = true
      const loaded = reload()
      isOpening = false
      return loaded
    },
    /** Reloads the coupons. Call this when the order has changed: the selected coupon may not apply any more. */
    restart,
  }
}

export type Coupons = ReturnType<typeof useCoupons>
