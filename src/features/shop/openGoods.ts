import { jump_url } from '@/frame/navigation'

const REST_MS = 1000
let opened = -REST_MS

/** Opens a product. Whoever taps on two at once sees the first. */
export function openGoods(productId: number): void {
  if (performance.now() - opened < REST_MS)
    return
  opened = performance.now()
  jump_url('/pages/live_goods/goods_detail', { productId })
}
