import { myApply } from '@/api/shop/seller'
import { jump_url } from '@/frame/navigation'
import { withLoadingMask } from '@/frame/overlays'
import { createStillOnPageCheck } from '@/frame/stillOnPageCheck'

/** Opens the user's own shop, or the page on which the user can apply for one. */
export async function openOwnShop(): Promise<void> {
  const canContinue = createStillOnPageCheck()
  const { data } = await withLoadingMask('请稍候...', myApply()).catch(() => ({ data: null }))
  if (data === null || !await canContinue())
    return
  if (data?.shopId)
    jump_url('/pages/live_goods/shop_detail', { shopId: data.shopId })
  else
    jump_url('/pages/live_goods/open_sell_goods')
}
