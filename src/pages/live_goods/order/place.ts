import type { CreatedOrder, DeliveryAddress } from '@/wire/shop'
import { computed, ref } from 'vue'
import { refusedWith } from '@/api/client'
import { defaultAddress, getaddrList, pickAddress } from '@/features/shop/addresses'
import { jump_url } from '@/frame/navigation'
import { hint_text } from '@/frame/overlays'
import { usePage } from '@/frame/page'
import { useSubmit } from '@/frame/submit'
import { shell } from '@/platform/shell'
import { useShop } from '@/store/shop'

/** The shop sells at another price than the buyer has seen. */
const CHANGED = 409

/** Handed to the page of a fresh order: the buyer is about to pay. */
export interface PaysAtOnce { pays: true }

/** What both ways of ordering share: an address that follows the address pages, and one order however often one taps. */
export function usePlacing(load: () => Promise<unknown>, create: (delivery: { userAddressId: number, orderSource: string }) => Promise<CreatedOrder[]>) {
  const page = usePage<{ address?: DeliveryAddress }>()
  const shop = useShop()
  const addressId = ref(Number(page.query.userAddressId) || 0)
  const address = computed((): DeliveryAddress | undefined => shop.addrList.find(one => one.addressId === addressId.value) ?? defaultAddress(shop.addrList))
  getaddrList(true).catch(() => {})

  async function changeAddress() {
    const picked = await pickAddress('addr_amend')
    if (!picked)
      return
    addressId.value = picked.addressId
    // Who turns back and buys again has chosen it for that, too.
    if (page.handover)
      page.handover.address = picked
  }

  let created: CreatedOrder[] = []
  function goOn() {
    if (created.length === 1)
      jump_url('/pages/live_goods/order_detail', { orderId: created[0].orderId }, 'redirectTo', { pays: true } satisfies PaysAtOnce)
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
      created = await create({ userAddressId: address.value.addressId, orderSource: shell })
    }
    catch (error) {
      if (refusedWith(error, CHANGED))
        await load()
      throw error
    }
  }, { close: goOn })

  return { address, changeAddress, is_load, submit }
}
