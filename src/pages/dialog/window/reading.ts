import type { ChatHeader } from './header'
import type { ChatHistory } from '@/components/chat/history'
import { readeds, readedsGroup } from '@/api/message'
import { chatKey } from '@/data/chats/chatKind'
import { setReplySymbols } from '@/data/chats/conversations'
import { updateUnReads } from '@/data/messages/readReceipts'
import { isOwn } from '@/data/people/authors'
import { usePage } from '@/frame/page'
import { inOrder } from '@/messaging/lane'

/** Marks what others wrote as read, and tells them, while the window is what the user looks at. */
export function useReading({ peer, action, kind, isGroup }: ChatHeader, { parts }: ChatHistory) {
  const page = usePage()
  let seen = false

  function tellAuthors(rows: { messageId: number, extra: number }[]) {
    if (kind === 'chat')
      return readeds({ uid: peer, idList: rows.map(({ messageId }) => messageId) })
    if (!isGroup)
      return undefined
    const content: Record<string, number[]> = {}
    for (const { messageId, extra } of rows)
      (content[extra] ??= []).push(messageId)
    return readedsGroup({ groupId: peer, content })
  }

  async function markRead() {
    const rows = await updateUnReads(peer, action)
    if (rows.length)
      tellAuthors(rows)?.catch(() => {})
    await setReplySymbols(chatKey(peer, action))
  }

  const read = async () => seen ? markRead() : undefined

  const isBeingStored = () => parts.value.some(({ rows }) => rows.some(row => row.id < 0 && !isOwn(row)))

  page.onHide(() => {
    // Whoever turns back quickly has read what stood there all the same.
    if (seen && isBeingStored())
      inOrder(markRead).catch(error => console.debug('reading', error))
    seen = false
  })
  page.onShow(() => {
    seen = true
    return read()
  })

  return read
}
