import type { UserCoupon } from '@/wire/bank'
import { shallowRef, watch } from 'vue'
import { getUserCouponList } from '@/api/coupon'
import { useRequest } from '@/frame/useRequest'
import { COUPON_TYPE } from '@/wire/bank'

const UNUSED = 0

/** The coupons of one type that can be used for an order, and the selected one */
export function useCoupons(couponType: 1 | 2, fares: () => string) {
  const selectedCoupon = shallowRef<UserCoupon>()
  /** The user has opened the list, so a failure must be shown. */
  let isOpening = false
  const { value: list, loadState, reload, restart } = useRequest<UserCoupon[]>(
    async () => Number(fares()) ? getUserCouponList({ price: fares(), couponType, isUse: UNUSED, type: COUPON_TYPE.train }, !isOpening) : [],
    { initial: [] },
  )
  // Deselects a coupon that no longer applies, or was used on another device.
  watch(list, (known = []) => {
    if (!known.some(({ id }) => id === selectedCoupon.value?.id))
      selectedCoupon.value = undefined
  }, { flush: 'sync' })

  return {
    /** Missing until it has been loaded: there may be coupons all the same. */
    list,
    loadState,
    selectedCoupon,
    open() {
      isOpening = true
      const loaded = reload()
      isOpening = false
      return loaded
    },
    /** Call when the order has changed: the selected coupon may not apply any more. */
    restart,
  }
}

export type Coupons = ReturnType<typeof useCoupons>
