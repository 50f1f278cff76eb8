import { sameId } from '@/common/ids'
import { hint_text } from '@/frame/overlays'
import { useUser } from '@/store/user'
import { chatAboutGoods } from '../chats/goods'

export interface Subject {
  seller?: number
  shopName: string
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
export function askSeller({ seller, shopName, picture, name, price, productId, order }: Subject): void {
  if (!seller)
    return hint_text('店铺暂无客服')
  if (sameId(seller, useUser().user?.id))
    return hint_text('这是您自己的店铺')
  const goodUrl = `/pages/live_goods/goods_detail?productId=${productId}`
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
    chatName: shopName,
  })
}
