import type { Id } from '@/common/ids'
import type { OpenPage } from '@/frame/stack/stack'
import { defineStore } from 'pinia'
import { sameId } from '@/common/ids'
import { jump_url } from '@/frame/navigation'
import { pages, topPage } from '@/frame/stack/stack'
import { ACTION } from '@/wire/packets'

/** What the idle-goods service hands to a chat: something that is sold, or an order */
export interface GoodsContext {
  /** 1 goods, 2 an order, 3 nothing to send */
  type: number
  coverImage: string
  description?: string
  price: Id
  quantity?: Id
  /** With whom to talk about it */
  chatId: Id
  chatName: string
  [field: string]: unknown
}

/** What the user has come to talk about, until it is sent or put away */
export const useOfferedGoods = defineStore('offeredGoods', {
  state: () => ({ about: undefined as GoodsContext | undefined }),
})

const GOODS = 1
const NOTHING = 3
const CHAT_PAGE = 'pages/dialog/index'
const CUSTOMER_SERVICE = 1

export const isGoods = ({ type }: Pick<GoodsContext, 'type'>): boolean => Number(type) === GOODS

function isChatWith(id: Id, page?: OpenPage): boolean {
  return page?.route.path === CHAT_PAGE && page.query.action === ACTION.message && sameId(page.query.id, id)
}

/**
 * Opens the chat with the seller or the buyer; what it is about waits there for one tap. Whoever came from that chat
 * gets back to it when the page that asks can be closed.
 */
export function chatAboutGoods(context: GoodsContext, close?: () => void): void {
  const { chatId, chatName } = context
  const isChat = topPage()?.route.path === CHAT_PAGE
  if (close && isChatWith(chatId, pages.at(-2)))
    close()
  else
    jump_url(`/${CHAT_PAGE}`, { id: chatId, action: ACTION.message, user_name: chatName, userType: CUSTOMER_SERVICE }, isChat ? 'redirectTo' : 'navigateTo')
  useOfferedGoods().about = Number(context.type) === NOTHING ? undefined : context
}
