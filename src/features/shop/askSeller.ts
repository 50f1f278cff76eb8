/*
 * Finds a shop's seller, from the record passed in or else from the server, and hands the goods or
 * order to `chatAboutGoods`. Ends with a hint if there is no seller or the user is the seller.
 */
import type { ShopInfo } from '@/wire/shop'
import { shopProductShopInfo } from '@/api/shop/product'
import { sameId } from '@/common/ids'
import { fromHere } from '@/frame/fromHere'
import { hint_text, whileLoading } from '@/frame/overlays'
import { useUser } from '@/store/user'
import { chatAboutGoods } from '../chats/goods'

export interface Subject {
  shopId: number
  /** Its record, where it has come */
  shop?: ShopInfo
  picture: string
  name: string
  price: string
  productId: number
  /** An order; goods otherwise */
  order?: { orderId: number, orderSn: string, quantity: number }
}

const GOODS = 1
const ORDER = 2

/** Opens the chat with whom a shop belongs to; what it is about lies ready there. */
export async function askSeller({ shopId, shop, picture, name, price, productId, order }: Subject): Promise<void> {
  // Created before the request and asked after it, because the user may leave the page while the
  // shop loads.
  const isHere = fromHere()
  const { userId: seller, shopTitle } = shop ?? (await whileLoading('请稍候...', shopProductShopInfo(shopId))).data
  if (!seller)
    return hint_text('店铺暂无客服')
  if (sameId(seller, useUser().user?.id))
    return hint_text('这是您自己的店铺')
  if (!await isHere())
    return
  const goodUrl = `/pages/live_goods/goods_detail?productId=${productId}`
  // For an order, `orderId` carries `orderSn`, while `buyUrl` needs the numeric id. Without an
  // order both are undefined and the quantity is 1.
  chatAboutGoods({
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
