import type { DeliveryAddress } from '@/wire/shop'
import { addressDel, addressList, changeDefault } from '@/api/shop/address'
import { openPageForResult } from '@/frame/navigation'
import { useShop } from '@/store/shop'

const PAGE_SIZE = 100

/** Loads all delivery addresses of the user, stores them for all pages and returns them. */
export async function getaddrList(quiet = false): Promise<DeliveryAddress[]> {
  const addresses: DeliveryAddress[] = []
  for (let page = 1, total = 1; addresses.length < total; page++) {
    const { data } = await addressList({ page, size: PAGE_SIZE }, quiet)
    addresses.push(...data.records)
    total = data.records.length ? data.total : 0
  }
  useShop().addrList = addresses
  return addresses
}

export const defaultOrFirstAddressOf = (addresses: readonly DeliveryAddress[]): DeliveryAddress | undefined =>
  addresses.findLast(({ isDefault }) => isDefault === 1) ?? addresses[0]

/**
 * Opens the page on which the user picks a delivery address, and returns it; undefined if the user cancelled. `type`:
 * "live_goods" when buying something, "addr_amend" for an existing order.
 */
export const pickAddress = (type: 'live_goods' | 'addr_amend'): Promise<DeliveryAddress | undefined> =>
  openPageForResult<DeliveryAddress>('/pages/live_goods/address_list', { type })

export async function removeAddress(addressId: number): Promise<void> {
  await addressDel(addressId)
  const shop = useShop()
  shop.addrList = shop.addrList.filter(one => one.addressId !== addressId)
}

export async function setDefaultAddress(addressId: number): Promise<void> {
  await changeDefault(addressId)
  const shop = useShop()
  shop.addrList = shop.addrList.map(one => ({ ...one, isDefault: one.addressId === addressId ? 1 : 0 }))
}

/** Formats an address as one line. In municipalities, city and province have the same name, which isn't repeated. */
export const formatAddress = ({ province, city, district = '', address = '' }: Pick<DeliveryAddress, 'province' | 'city'> & Partial<Pick<DeliveryAddress, 'district' | 'address'>>): string =>
  province + (city === province ? '' : city) + district + address
