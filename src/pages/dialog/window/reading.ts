import type { ChatHeader } from './header'
import { readeds, readedsGroup } from '@/api/message'
import { chatKey } from '@/data/chats/chatKind'
import { setReplySymbols } from '@/data/chats/conversations'
import { updateUnReads } from '@/data/messages/readReceipts'
import { usePage } from '@/frame/page'

/** Marks what others wrote as read, and tells them, while the window is what the user looks at. */
export function useReading({ peer, action, kind, isGroup }: ChatHeader) {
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

  async function read() {
    if (!seen)
      return
    const rows = await updateUnReads(peer, action)
    if (rows.length)
      tellAuthors(rows)?.catch(() => {})
    await setReplySymbols(chatKey(peer, action))
  }

  page.onHide(() => seen = false)
  page.onShow(() => {
    seen = true
    return read()
  })

  return read
}
