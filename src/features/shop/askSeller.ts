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
  /** An order; goods otherwise */
  orderSn?: string
}

const GOODS = 1
const ORDER = 2

/** Opens the chat with whom a shop belongs to; what it is about lies ready there. */
export function askSeller({ seller, shopName, picture, name, price, orderSn }: Subject): void {
  if (!seller)
    return hint_text('店铺暂无客服')
  if (sameId(seller, useUser().user?.id))
    return hint_text('这是您自己的店铺')
  chatAboutGoods({ type: orderSn ? ORDER : GOODS, coverImage: picture, description: name, price, quantity: 1, orderId: orderSn, chatId: seller, chatName: shopName })
}
