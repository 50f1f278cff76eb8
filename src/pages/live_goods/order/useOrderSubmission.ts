import type { CreatedOrder, DeliveryAddress } from '@/wire/shop'
import { computed, ref } from 'vue'
import { isRefusedWith } from '@/api/client'
import { defaultOrFirstAddressOf, getaddrList, pickAddress } from '@/features/shop/deliveryAddresses'
import { jump_url } from '@/frame/navigation'
import { hint_text } from '@/frame/overlays'
import { usePage } from '@/frame/page'
import { useSubmit } from '@/frame/submit'
import { platform } from '@/platform/platform'
import { useShop } from '@/store/shop'
import { PRICE_CHANGED } from '@/wire/bank'

/** Passed to the page of an unpaid order, so that the payment starts when the page opens */
export interface PayOnOpen { pays: true }

/**
 * The delivery address and the order button of a checkout page. Creates the orders and then opens the page that pays
 * them. Repeated taps don't order twice.
 */
export function useOrderSubmission(load: () => Promise<unknown>, create: (delivery: { userAddressId: number, orderSource: string }) => Promise<CreatedOrder[]>) {
  const page = usePage<{ address?: DeliveryAddress }>()
  const shop = useShop()
  const addressId = ref(Number(page.query.userAddressId) || 0)
  const address = computed((): DeliveryAddress | undefined => shop.addrList.find(one => one.addressId === addressId.value) ?? defaultOrFirstAddressOf(shop.addrList))
  getaddrList(true).catch(() => {})

  async function changeAddress() {
    const picked = await pickAddress('addr_amend')
    if (!picked)
      return
    addressId.value = picked.addressId
    // Passes the new address to the previous page, so that it is still selected there if the buyer goes back.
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
