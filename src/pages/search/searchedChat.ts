import type { MessageQuery } from '@/data/messages/history'
import { GetMessageByGroup, GetMessageByMember } from '@/data/messages/history'
import { jump_url } from '@/frame/navigation'
import { usePage } from '@/frame/page'
import { ACTION } from '@/wire/packets'

const GROUP_TYPE = '1'

/** Returns the chat that the current search page belongs to, according to its query. */
export function useSearchedChat() {
  const { id, type } = usePage().query
  const isGroup = type === GROUP_TYPE
  const action = isGroup ? ACTION.groupMessage : ACTION.message
  return {
    id,
    type,
    isGroup,
    action,
    messages: (query: MessageQuery) => (isGroup ? GetMessageByGroup : GetMessageByMember)(id, query),
    /** Opens the chat at this message. */
    openAt: (showId: number) => jump_url('/pages/dialog/index', { id, action, showId }),
  }
}
