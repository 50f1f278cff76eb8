import type { DeliveryAddress } from '@/wire/shop'
import { computed, ref } from 'vue'
import { defaultOrFirstAddressOf, getaddrList, pickAddress } from '@/features/shop/deliveryAddresses'
import { usePage } from '@/frame/page'
import { useShop } from '@/store/shop'

/** The delivery address of a checkout page, and a function with which the buyer picks another one */
export function useDeliveryAddress() {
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

  return { address, changeAddress }
}
