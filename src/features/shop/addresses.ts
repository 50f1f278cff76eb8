import type { DeliveryAddress } from '@/wire/shop'
import { addressDel, addressList, changeDefault } from '@/api/shop/address'
import { askPage } from '@/frame/navigation'
import { useShop } from '@/store/shop'

const PAGE = 100

/** The user's addresses; all of them are there when it resolves. */
export async function getaddrList(quiet = false): Promise<DeliveryAddress[]> {
  const found: DeliveryAddress[] = []
  for (let page = 1, total = 1; found.length < total; page++) {
    const { data } = await addressList({ page, size: PAGE }, quiet)
    found.push(...data.records)
    total = data.records.length ? data.total : 0
  }
  useShop().addrList = found
  return found
}

/** The one that is marked, else the first */
export const defaultAddress = (addresses: readonly DeliveryAddress[]): DeliveryAddress | undefined =>
  addresses.findLast(({ isDefault }) => isDefault === 1) ?? addresses[0]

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

/** An address in one line. A city that is a province of its own isn't named twice. */
export const whole = ({ province, city, district = '', address = '' }: Pick<DeliveryAddress, 'province' | 'city'> & Partial<Pick<DeliveryAddress, 'district' | 'address'>>): string =>
  province + (city === province ? '' : city) + district + address
