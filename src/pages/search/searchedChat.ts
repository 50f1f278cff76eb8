import type { MessageQuery } from '@/data/messages/history'
import { GetMessageByGroup, GetMessageByMember } from '@/data/messages/history'
import { jump_url } from '@/frame/navigation'
import { usePage } from '@/frame/page'
import { ACTION } from '@/wire/packets'

const GROUP_TYPE = '1'

/**
 * The chat in which the current page searches, taken from the page's query, with functions that read its messages and
 * open it
 */
export function useChatFromUrl() {
  const { id, type } = usePage().query
  const isGroup = type === GROUP_TYPE
  const action = isGroup ? ACTION.groupMessage : ACTION.message
  return {
    id,
    type,
    isGroup,
    action,
    findMessages: (query: MessageQuery) => (isGroup ? GetMessageByGroup : GetMessageByMember)(id, query),
    /** Opens the chat at this message. */
    openAt: (showId: number) => jump_url('/pages/dialog/index', { id, action, showId }),
  }
}
