import type { ChatPeerAndRights } from './chatPeerAndRights'
import type { ChatHistoryState } from '@/components/chat/useChatHistory'
import { isOwnMessage } from '@/data/people/authors'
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

  page.onHide(() => {
    // When the user leaves, some displayed messages may still be being stored. Marks them as read afterwards.
    if (isVisible && isBeingStored())
      messageQueue(markRead).catch(error => console.debug('reading', error))
    isVisible = false
  })
  page.onShow(() => {
    isVisible = true
    return markReadIfVisible()
  })

  return markReadIfVisible
}
