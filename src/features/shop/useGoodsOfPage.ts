import type { DeliveryAddress, GoodsDetail, ShopInfo, Sku } from '@/wire/shop'
import { computed, reactive, watch } from 'vue'
import { productDetail, shopProductShopInfo } from '@/api/shop/product'
import { usePage } from '@/frame/page'
import { useRequest } from '@/frame/useRequest'
import { useShop } from '@/store/shop'
import { defaultOrFirstAddressOf, getaddrList } from './deliveryAddresses'

/**
 * A product that the user is viewing. Pages opened from the product's page receive this same object, so that a variant
 * or address selected there also applies to the page below. Several products can be open at once, each with its own
 * object.
 */
export interface OpenedGoods {
  detail: GoodsDetail
  skuId: number
  shop?: ShopInfo
  address?: DeliveryAddress
}

export const selectedVariantOf = ({ detail: { skus }, skuId }: OpenedGoods): Sku | undefined => skus.find(one => one.skuId === skuId)

/** The product that the page displays: the one passed by the page below, otherwise loaded by its id */
export function useGoodsOfPage(id?: string) {
  const page = usePage<OpenedGoods>()
  const productId = Number(id ?? page.query.productId)
  const shopStore = useShop()
  const { value: goods, loadState, reload } = useRequest<OpenedGoods>(async (): Promise<OpenedGoods> => {
    getaddrList(true).catch(() => {})
    const { data: detail } = await productDetail(productId)
    const preferredSkuId = goods.value?.skuId ?? Number(page.query.skuId)
    const skuId = (detail.skus.find(one => one.skuId === preferredSkuId) ?? detail.skus[0])?.skuId ?? 0
    // Changes the existing `OpenedGoods` instead of replacing it, because the pages opened from here use it, too.
    return Object.assign(goods.value ?? reactive({} as OpenedGoods), { detail, skuId })
  }, { initial: page.handover })
  if (goods.value)
    getaddrList(true).catch(() => {})

  watch(() => goods.value?.detail, detail => detail && shopProductShopInfo(detail.item.shopId, true).then(({ data }) => goods.value!.shop = data, () => {}))

  /**
   * Keeps the selected address up to date when the user edits the address list. If it was deleted, selects the default
   * one.
   */
  watch([() => shopStore.addrList, goods], ([addresses]) => {
    if (goods.value)
      goods.value.address = addresses.find(({ addressId }) => addressId === goods.value?.address?.addressId) ?? defaultOrFirstAddressOf(addresses)
  }, { immediate: true })

  return { productId, goods, loadState, reload, sku: computed(() => goods.value && selectedVariantOf(goods.value)) }
}
