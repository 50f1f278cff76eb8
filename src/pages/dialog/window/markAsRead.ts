import type { ChatPeerAndRights } from './chatPeerAndRights'
import type { ChatHistoryState } from '@/components/chat/useChatHistory'
import { createChatReference } from '@/data/chats/chatReference'
import { recountUnreadMessages } from '@/data/chats/upsertChatsFromMessages'
import { isOwnMessage } from '@/data/people/authors'
import { database } from '@/db/currentDatabase'
import { markChatAsRead } from '@/features/chats/readChat'
import { usePage } from '@/frame/page'
import { messageQueue } from '@/messaging/queues'

/**
 * Marks the chat's received messages as read and sends read receipts whenever the chat becomes visible. Returns a
 * function that does the same for new messages while the chat is visible.
 */
export function useMarkAsRead({ peer, action }: ChatPeerAndRights, { chunks }: ChatHistoryState) {
  const page = usePage()
  let isVisible = false

  const markRead = () => markChatAsRead(peer, action)
  const markReadIfVisible = async () => isVisible ? markRead() : undefined

  const isBeingStored = () => chunks.value.some(({ rows }) => rows.some(row => row.id < 0 && !isOwnMessage(row)))

  const recount = () => recountUnreadMessages([createChatReference(peer, action)], database())

  page.onHide(() => {
    // When the user leaves, some messages may still be being stored. Afterwards, marks them as read if they were
    // displayed. Counts others, such as replies, as unread then: while a chat is open, none are counted.
    if (isVisible)
      messageQueue(isBeingStored() ? markRead : recount).catch(error => console.debug('reading', error))
    isVisible = false
  })
  page.onShow(() => {
    isVisible = true
    return markReadIfVisible()
  })

  return markReadIfVisible
}
