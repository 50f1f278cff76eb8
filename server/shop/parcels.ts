import type { Shop } from '../world/shop/goods'
import type { ShopOrderRecord } from '../world/shop/orders'
import type { ShopOrder, TrackingStep } from '@/wire/shop'
import { formatChinaTime } from '@/common/time/china'
import { now } from '../clock'
import { CITIES } from '../map/cities'

const TRANSIT_MS = 24 * 3600_000

/**
 * Returns where a parcel starts or arrives on the map: the centre of the city or, if the map lacks that city, of
 * another one in its province.
 */
function positionOf(province: string, city: string, name: string): ShopOrder['origin'] {
  const matchingCity = CITIES.find(one => one.name === city) ?? CITIES.find(one => one.province === province)
  return matchingCity && { name, longitude: matchingCity.longitude, latitude: matchingCity.latitude }
}

/** Returns the tracking steps of a parcel, latest first, and the positions where it starts and arrives. */
export function toParcelTracking(order: Readonly<ShopOrderRecord>, shop?: Readonly<Shop>): Pick<ShopOrder, 'tracking' | 'origin' | 'destination'> {
  const { carrier = '', city, shippedAt, receivedAt, createtime } = order
  const steps: [name: string, content: string, at: number][] = [['已下单', '商品已经下单', createtime]]
  if (shippedAt) {
    steps.push(['运输中', `${carrier}已在${shop?.city ?? '发货地'}揽收，正发往${city}`, shippedAt])
    const arrived = shippedAt + TRANSIT_MS
    if (arrived < (receivedAt ?? now()))
      steps.push(['派送中', `包裹已到达${city}，快递员正在派送，请保持电话畅通`, arrived])
  }
  if (receivedAt)
    steps.push(['已签收', '您的包裹已签收，感谢您的购买', receivedAt])
  const tracking = steps.reverse().map(([name, content, at], place): TrackingStep => ({ name, content, time: formatChinaTime(at), isChecked: place === 0 }))
  return {
    tracking,
    origin: shop && positionOf(shop.province, shop.city, shop.city),
    destination: positionOf(order.province, city, '收货地址'),
  }
}
