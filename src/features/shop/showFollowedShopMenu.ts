import type { FollowedShop } from '@/wire/shop'
import { fansUnFollow } from '@/api/shop/product'
import { hint_text, showActionSheet, withLoadingMask } from '@/frame/overlays'

/** Shows the menu of a followed shop, in which the user can unfollow it. Returns whether the user did. */
export async function showFollowedShopMenu({ shopId }: FollowedShop): Promise<boolean> {
  if (await showActionSheet([{ text: '取消关注', danger: true }], '店铺管理') === undefined)
    return false
  await withLoadingMask('', fansUnFollow(shopId))
  hint_text('取消关注成功', 'success')
  return true
}
