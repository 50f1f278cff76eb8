import { myApply } from '@/api/shop/seller'
import { fromHere } from '@/frame/fromHere'
import { jump_url } from '@/frame/navigation'
import { whileLoading } from '@/frame/overlays'

/** Leads a seller to his shop, and whoever has none to the way to one. */
export async function openOwnShop(): Promise<void> {
  const isHere = fromHere()
  const { data } = await whileLoading('请稍候...', myApply()).catch(() => ({ data: null }))
  if (data === null || !await isHere())
    return
  if (data?.shopId)
    jump_url('/pages/live_goods/shop_detail', { shopId: data.shopId })
  else
    jump_url('/pages/live_goods/open_sell_goods')
}
