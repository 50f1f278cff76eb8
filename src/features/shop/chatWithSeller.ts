import type { ShopInfo } from '@/wire/shop'
import { shopProductShopInfo } from '@/api/shop/product'
import { sameId } from '@/common/ids'
import { hint_text, withLoadingMask } from '@/frame/overlays'
import { createStillOnPageCheck } from '@/frame/stillOnPageCheck'
import { useUser } from '@/store/user'
import { openGoodsChat } from '../chats/goodsChat'

export interface SellerChatSubject {
  shopId: number
  /** The shop's record, if the page has already loaded it; otherwise it's requested. */
  shop?: ShopInfo
  picture: string
  name: string
  price: string
  productId: number
  /** The order that the user wants to ask about; without it the chat is about the product. */
  order?: { orderId: number, orderSn: string, quantity: number }
}

const GOODS = 1
const ORDER = 2

/**
 * Opens the chat with a shop's seller, with a card about the product or order ready to be sent. If the shop has no
 * seller to chat with, or belongs to the user, shows a message instead.
 */
export async function chatWithSeller({ shopId, shop, picture, name, price, productId, order }: SellerChatSubject): Promise<void> {
  const canContinue = createStillOnPageCheck()
  const { userId: seller, shopTitle } = shop ?? (await withLoadingMask('请稍候...', shopProductShopInfo(shopId))).data
  if (!seller)
    return hint_text('店铺暂无客服')
  if (sameId(seller, useUser().user?.id))
    return hint_text('这是您自己的店铺')
  if (!await canContinue())
    return
  const goodUrl = `/pages/live_goods/goods_detail?productId=${productId}`
  openGoodsChat({
    type: order ? ORDER : GOODS,
    coverImage: picture,
    description: name,
    price,
    quantity: order?.quantity ?? 1,
    orderId: order?.orderSn,
    buyerId: useUser().user?.id,
    sellerId: seller,
    goodUrl,
    buyUrl: order && `/pages/live_goods/order_detail?orderId=${order.orderId}`,
    sellUrl: goodUrl,
    chatId: seller,
    chatName: shopTitle,
  })
}
