import type { MessageQuery } from '@/data/messages/history'
import { GetMessageByGroup, GetMessageByMember } from '@/data/messages/history'
import { jump_url } from '@/frame/navigation'
import { usePage } from '@/frame/page'
import { ACTION } from '@/wire/packets'

const GROUP = '1'

/** The chat that the pages around one chat search, as their query names it: a group, or the chat with a user */
export function useChat() {
  const { id, type } = usePage().query
  const isGroup = type === GROUP
  const action = isGroup ? ACTION.groupMessage : ACTION.message
  return {
    id,
    type,
    isGroup,
    action,
    messages: (query: MessageQuery) => (isGroup ? GetMessageByGroup : GetMessageByMember)(id, query),
    /** The chat window, at this message */
    openAt: (showId: number) => jump_url('/pages/dialog/index', { id, action, showId }),
  }
}
