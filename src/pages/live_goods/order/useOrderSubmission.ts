import type { Ref } from 'vue'
import type { CreatedOrder, DeliveryAddress } from '@/wire/shop'
import { isRefusedWith } from '@/api/client'
import { jump_url } from '@/frame/navigation'
import { hint_text } from '@/frame/overlays'
import { useSubmit } from '@/frame/submit'
import { platform } from '@/platform/platform'
import { PRICE_CHANGED } from '@/wire/bank'

/** Passed to the page of an unpaid order, so that the payment starts when the page opens */
export interface PayOnOpen { pays: true }

/**
 * The order button of a checkout page: creates the orders, then opens the page that pays them. Repeated taps don't
 * order twice. If a price has changed, `load` gets the new one.
 */
export function useOrderSubmission(address: Readonly<Ref<DeliveryAddress | undefined>>, load: () => Promise<unknown>, create: (delivery: { userAddressId: number, orderSource: string }) => Promise<CreatedOrder[]>) {
  let created: CreatedOrder[] = []
  function openCreated() {
    if (created.length === 1)
      jump_url('/pages/live_goods/order_detail', { orderId: created[0].orderId }, 'redirectTo', { pays: true } satisfies PayOnOpen)
    else if (created.length)
      jump_url('/pages/live_goods/checkstand', { orderId: created.map(({ orderId }) => orderId).join() }, 'redirectTo')
    else
      jump_url('/pages/live_goods/order_list', { type: 2 }, 'redirectTo')
  }

  const { is_load, submit } = useSubmit(async () => {
    if (!address.value) {
      hint_text('请选择收货地址')
      return false
    }
    try {
      created = await create({ userAddressId: address.value.addressId, orderSource: platform })
    }
    catch (error) {
      if (isRefusedWith(error, PRICE_CHANGED))
        await load()
      throw error
    }
  }, { close: openCreated })

  return { is_load, submit }
}
