import type { CreatedOrder, DeliveryAddress } from '@/wire/shop'
import { computed, ref } from 'vue'
import { isRefusedWith } from '@/api/client'
import { defaultAddressOf, getaddrList, pickAddress } from '@/features/shop/deliveryAddresses'
import { jump_url } from '@/frame/navigation'
import { hint_text } from '@/frame/overlays'
import { usePage } from '@/frame/page'
import { useSubmit } from '@/frame/submit'
import { platform } from '@/platform/platform'
import { useShop } from '@/store/shop'

/** The response code when the price has changed since the buyer saw it */
const PRICE_CHANGED = 409

/** Passed to the page of a new order, so that it starts the payment */
export interface PayOnOpen { pays: true }

/** Places an order with the selected address. Repeated taps create only one order. */
export function usePlaceOrder(load: () => Promise<unknown>, create: (delivery: { userAddressId: number, orderSource: string }) => Promise<CreatedOrder[]>) {
  const page = usePage<{ address?: DeliveryAddress }>()
  const shop = useShop()
  const addressId = ref(Number(page.query.userAddressId) || 0)
  const address = computed((): DeliveryAddress | undefined => shop.addrList.find(one => one.addressId === addressId.value) ?? defaultAddressOf(shop.addrList))
  getaddrList(true).catch(() => {})

  async function changeAddress() {
    const picked = await pickAddress('addr_amend')
    if (!picked)
      return
    addressId.value = picked.addressId
    // Keeps the new address for the next purchase, if the buyer goes back.
    if (page.handover)
      page.handover.address = picked
  }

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

  return { address, changeAddress, is_load, submit }
}
