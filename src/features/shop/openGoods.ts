import { jump_url } from '@/frame/navigation'

const MIN_INTERVAL_MS = 1000
let lastOpenedAt = -MIN_INTERVAL_MS

/** Opens a product's page. Ignores taps that follow too quickly, so that touching two products opens only one. */
export function openGoods(productId: number): void {
  if (performance.now() - lastOpenedAt < MIN_INTERVAL_MS)
    return
  lastOpenedAt = performance.now()
  jump_url('/pages/live_goods/goods_detail', { productId })
}
