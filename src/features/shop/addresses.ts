import type { DeliveryAddress } from '@/wire/shop'
import { askPage } from '@/frame/navigation'

/** Lets the buyer choose where something goes: "live_goods" for goods that he looks at, "addr_amend" for an order. */
export const pickAddress = (type: 'live_goods' | 'addr_amend'): Promise<DeliveryAddress | undefined> =>
  askPage<DeliveryAddress>('/pages/live_goods/address_list', { type })

export const whole = ({ province, city, district, address }: Pick<DeliveryAddress, 'province' | 'city' | 'district' | 'address'>): string =>
  province + (city === province ? '' : city) + district + address
