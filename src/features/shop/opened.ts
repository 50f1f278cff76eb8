import type { DeliveryAddress, GoodsDetail, ShopInfo, Sku } from '@/wire/shop'
import { computed, reactive, watch } from 'vue'
import { productDetail, shopProductShopInfo } from '@/api/shop/product'
import { useLoaded } from '@/frame/loaded'
import { usePage } from '@/frame/page'
import { useShop } from '@/store/shop'
import { defaultAddress, getaddrList } from './addresses'

/**
 * A product that somebody looks at. The pages above its own one get this same record: what is chosen there is chosen
 * below, and nobody reads of another product that was opened meanwhile.
 */
export interface OpenedGoods {
  detail: GoodsDetail
  skuId: number
  shop?: ShopInfo
  address?: DeliveryAddress
}

export const skuOf = ({ detail: { skus }, skuId }: OpenedGoods): Sku | undefined => skus.find(one => one.skuId === skuId)

/** The product that the page was opened for: handed over by the page below, or asked for by its id. */
export function useOpenedGoods(id?: string) {
  const page = usePage<OpenedGoods>()
  const productId = Number(id ?? page.query.productId)
  const shared = useShop()
  const { value: goods, face, again } = useLoaded<OpenedGoods>(async (): Promise<OpenedGoods> => {
    getaddrList(true).catch(() => {})
    const { data: detail } = await productDetail(productId)
    const wanted = goods.value?.skuId ?? Number(page.query.skuId)
    const skuId = (detail.skus.find(one => one.skuId === wanted) ?? detail.skus[0])?.skuId ?? 0
    // The pages above and below hold the same record.
    return Object.assign(goods.value ?? reactive({} as OpenedGoods), { detail, skuId })
  }, { given: page.handover })
  if (goods.value)
    getaddrList(true).catch(() => {})

  watch(() => goods.value?.detail, detail => detail && shopProductShopInfo(detail.item.shopId, true).then(({ data }) => goods.value!.shop = data, () => {}))

  /** Follows what the address pages change; one that was deleted is chosen no more. */
  watch([() => shared.addrList, goods], ([addresses]) => {
    if (goods.value)
      goods.value.address = addresses.find(({ addressId }) => addressId === goods.value?.address?.addressId) ?? defaultAddress(addresses)
  }, { immediate: true })

  return { productId, goods, face, again, sku: computed(() => goods.value && skuOf(goods.value)) }
}
