import type { DeliveryAddress } from '@/wire/shop'
import { addressList } from '@/api/shop/address'
import { cartGetCount as askCount } from '@/api/shop/cart'
import { useShop } from '@/store/shop'

const PAGE = 100

/** The user's addresses; all of them are there when it resolves. */
export async function getaddrList(): Promise<DeliveryAddress[]> {
  const found: DeliveryAddress[] = []
  for (let page = 1, total = 1; found.length < total; page++) {
    const { data } = await addressList({ page, size: PAGE })
    found.push(...data.records)
    total = data.records.length ? data.total : 0
  }
  useShop().addrList = found
  return found
}

/** The one that is marked, else the first */
export const defaultAddress = (addresses: readonly DeliveryAddress[]): DeliveryAddress | undefined =>
  addresses.findLast(({ isDefault }) => isDefault === 1) ?? addresses[0]

/** The badge of the cart; a failure leaves it as it was. */
export async function cartGetCount(): Promise<void> {
  const { data } = await askCount()
  useShop().cartCount = data
}
