import type { DeliveryAddress } from '@/wire/shop'
import { addressDel, changeDefault } from '@/api/shop/address'
import { askPage } from '@/frame/navigation'
import { useShop } from '@/store/shop'

/** Lets the buyer choose where something goes: "live_goods" for goods that he looks at, "addr_amend" for an order. */
export const pickAddress = (type: 'live_goods' | 'addr_amend'): Promise<DeliveryAddress | undefined> =>
  askPage<DeliveryAddress>('/pages/live_goods/address_list', { type })

export async function removeAddress(addressId: number): Promise<void> {
  await addressDel(addressId)
  const shop = useShop()
  shop.addrList = shop.addrList.filter(one => one.addressId !== addressId)
}

export async function preferAddress(addressId: number): Promise<void> {
  await changeDefault(addressId)
  const shop = useShop()
  shop.addrList = shop.addrList.map(one => ({ ...one, isDefault: one.addressId === addressId ? 1 : 0 }))
}

export const whole = ({ province, city, district, address }: Pick<DeliveryAddress, 'province' | 'city' | 'district' | 'address'>): string =>
  province + (city === province ? '' : city) + district + address
