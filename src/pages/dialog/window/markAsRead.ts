import type { ChatHeader } from './header'
import type { ChatHistoryState } from '@/components/chat/useChatHistory'
import { isOwn } from '@/data/people/authors'
import { markChatAsRead } from '@/features/chats/readChat'
import { usePage } from '@/frame/page'
import { messageQueue } from '@/messaging/queues'

/**
 * Marks received messages as read and sends read receipts while the chat is visible. Returns the function that does so
 * for new ones.
 */
export function useMarkAsRead({ peer, action }: ChatHeader, { parts }: ChatHistoryState) {
  const page = usePage()
  let isVisible = false

  const markRead = () => markChatAsRead(peer, action)
  const markReadIfVisible = async () => isVisible ? markRead() : undefined

  const isBeingStored = () => parts.value.some(({ rows }) => rows.some(row => row.id < 0 && !isOwn(row)))

  page.onHide(() => {
    // Messages that were displayed but are still being stored count as read, too.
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
