import type { ChatHeader } from './header'
import type { ChatHistory } from '@/components/chat/history'
import { isOwn } from '@/data/people/authors'
import { readChat } from '@/features/chats/readChat'
import { usePage } from '@/frame/page'
import { atOnce } from '@/messaging/lane'

/** Marks what others wrote as read, and tells them, while the window is what the user looks at. */
export function useReading({ peer, action }: ChatHeader, { parts }: ChatHistory) {
  const page = usePage()
  let seen = false

  const markRead = () => readChat(peer, action)
  const read = async () => seen ? markRead() : undefined

  const isBeingStored = () => parts.value.some(({ rows }) => rows.some(row => row.id < 0 && !isOwn(row)))

  page.onHide(() => {
    // Whoever turns back quickly has read what stood there all the same.
    if (seen && isBeingStored())
      atOnce(markRead).catch(error => console.debug('reading', error))
    seen = false
  })
  page.onShow(() => {
    seen = true
    return read()
  })

  return read
}
