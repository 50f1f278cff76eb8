import type { DeliveryAddress, GoodsDetail, ShopInfo, Sku } from '@/wire/shop'
import { computed, reactive, ref, watch } from 'vue'
import { productDetail, shopProductShopInfo } from '@/api/shop/product'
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
  const goods = ref<OpenedGoods | undefined>(page.handover)
  const failed = ref(false)
  const shared = useShop()

  async function load() {
    failed.value = false
    try {
      const { data: detail } = await productDetail(productId)
      const wanted = goods.value?.skuId ?? Number(page.query.skuId)
      const skuId = (detail.skus.find(one => one.skuId === wanted) ?? detail.skus[0])?.skuId ?? 0
      if (goods.value)
        Object.assign(goods.value, { detail, skuId })
      else
        goods.value = reactive<OpenedGoods>({ detail, skuId })
      const { data: shop } = await shopProductShopInfo(detail.item.shopId)
      goods.value.shop = shop
    }
    catch {
      failed.value = !goods.value
    }
  }

  /** Another try asks for all that is missing. */
  function loadAll() {
    getaddrList().catch(() => {})
    return load()
  }
  if (goods.value)
    getaddrList().catch(() => {})
  else
    loadAll()

  /** Follows what the address pages change; one that was deleted is chosen no more. */
  watch([() => shared.addrList, goods], ([addresses]) => {
    if (goods.value)
      goods.value.address = addresses.find(({ addressId }) => addressId === goods.value?.address?.addressId) ?? defaultAddress(addresses)
  }, { immediate: true })

  return { productId, goods, failed, load: loadAll, sku: computed(() => goods.value && skuOf(goods.value)) }
}
