import type { DeliveryAddress, GoodsDetail, ShopInfo, Sku } from '@/wire/shop'
import { computed, reactive, watch } from 'vue'
import { productDetail, shopProductShopInfo } from '@/api/shop/product'
import { usePage } from '@/frame/page'
import { useRequest } from '@/frame/useRequest'
import { useShop } from '@/store/shop'
import { defaultAddressOf, getaddrList } from './deliveryAddresses'

/**
 * A product on display. Pages opened from its page receive this same object, so that a selection made there also
 * applies below, and several products can be open at once.
 */
export interface OpenedGoods {
  detail: GoodsDetail
  skuId: number
  shop?: ShopInfo
  address?: DeliveryAddress
}

export const selectedVariantOf = ({ detail: { skus }, skuId }: OpenedGoods): Sku | undefined => skus.find(one => one.skuId === skuId)

/** The product that the page displays: passed by the page below, or loaded by its id */
export function useOpenedGoods(id?: string) {
  const page = usePage<OpenedGoods>()
  const productId = Number(id ?? page.query.productId)
  const shared = useShop()
  const { value: goods, loadState, reload } = useRequest<OpenedGoods>(async (): Promise<OpenedGoods> => {
    getaddrList(true).catch(() => {})
    const { data: detail } = await productDetail(productId)
    const wanted = goods.value?.skuId ?? Number(page.query.skuId)
    const skuId = (detail.skus.find(one => one.skuId === wanted) ?? detail.skus[0])?.skuId ?? 0
    // Changes the existing object, because other pages use it, too.
    return Object.assign(goods.value ?? reactive({} as OpenedGoods), { detail, skuId })
  }, { initial: page.handover })
  if (goods.value)
    getaddrList(true).catch(() => {})

  watch(() => goods.value?.detail, detail => detail && shopProductShopInfo(detail.item.shopId, true).then(({ data }) => goods.value!.shop = data, () => {}))

  /** Follows changes of the address list; if the chosen address was deleted, selects the default one. */
  watch([() => shared.addrList, goods], ([addresses]) => {
    if (goods.value)
      goods.value.address = addresses.find(({ addressId }) => addressId === goods.value?.address?.addressId) ?? defaultAddressOf(addresses)
  }, { immediate: true })

  return { productId, goods, loadState, reload, sku: computed(() => goods.value && selectedVariantOf(goods.value)) }
}
