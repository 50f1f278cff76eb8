import type { Id } from '@/common/ids'
import type { OpenPage } from '@/frame/stack/stack'
import { defineStore } from 'pinia'
import { sameId } from '@/common/ids'
import { jump_url } from '@/frame/navigation'
import { pages, topPage } from '@/frame/stack/stack'
import { ACTION } from '@/wire/packets'

/** The goods or order to talk about, passed by the second-hand marketplace when it opens a chat */
export interface GoodsContext {
  /** What can be sent in the chat. 1: the goods, 2: the order, 3: nothing */
  type: number
  coverImage: string
  description?: string
  price: Id
  quantity?: Id
  chatId: Id
  chatName: string
  [field: string]: unknown
}

/** The goods or order offered for sending in the chat, until the user sends or dismisses them */
export const useOfferedGoods = defineStore('offeredGoods', {
  state: () => ({ about: undefined as GoodsContext | undefined }),
})

const GOODS = 1
const NOTHING = 3
const CHAT_PAGE = 'pages/dialog/index'
const CUSTOMER_SERVICE = 1

/** Whether the chat offers to send the goods; if false, the chat offers to send the order */
export const isGoodsNotOrder = ({ type }: Pick<GoodsContext, 'type'>): boolean => Number(type) === GOODS

function isChatWith(id: Id, page?: OpenPage): boolean {
  return page?.route.path === CHAT_PAGE && page.query.action === ACTION.message && sameId(page.query.id, id)
}

/**
 * Opens the chat with the seller or buyer, where the goods or order can be sent with one tap. If the user came from
 * that chat, closes the calling page instead of opening the chat a second time.
 */
export function openGoodsChat(context: GoodsContext, closeCaller?: () => void): void {
  const { chatId, chatName } = context
  const isOnChatPage = topPage()?.route.path === CHAT_PAGE
  if (closeCaller && isChatWith(chatId, pages.at(-2)))
    closeCaller()
  else
    jump_url(`/${CHAT_PAGE}`, { id: chatId, action: ACTION.message, user_name: chatName, userType: CUSTOMER_SERVICE }, isOnChatPage ? 'redirectTo' : 'navigateTo')
  useOfferedGoods().about = Number(context.type) === NOTHING ? undefined : context
}
