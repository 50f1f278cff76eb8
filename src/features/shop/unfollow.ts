import type { FollowedShop } from '@/wire/shop'
import { fansUnFollow } from '@/api/shop/product'
import { chooseAction, hint_text, whileLoading } from '@/frame/overlays'

/** What can be done with a shop that is followed. Answers whether it isn't any more. */
export async function manageFollowed({ shopId }: FollowedShop): Promise<boolean> {
  if (await chooseAction([{ text: '取消关注', danger: true }], '店铺管理') === undefined)
    return false
  await whileLoading('', fansUnFollow(shopId))
  hint_text('取消关注成功', 'success')
  return true
}
