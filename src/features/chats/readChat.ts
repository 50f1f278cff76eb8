import type { Id } from '@/common/ids'
import { readeds, readedsGroup } from '@/api/message'
import { chatKey } from '@/data/chats/chatKind'
import { setReplySymbols } from '@/data/chats/conversations'
import { updateUnReads } from '@/data/messages/readReceipts'

function tellAuthors(peer: Id, action: Id, rows: { messageId: number, extra: number }[]): Promise<unknown> | undefined {
  const { type } = chatKey(peer, action)
  if (type === 'chat')
    return readeds({ uid: peer, idList: rows.map(({ messageId }) => messageId) })
  if (type !== 'group')
    return undefined
  const content: Record<string, number[]> = {}
  for (const { messageId, extra } of rows)
    (content[extra] ??= []).push(messageId)
  return readedsGroup({ groupId: peer, content })
}

/** The user has a chat before his eyes: what others wrote there counts as read, and they are told. */
export async function readChat(peer: Id, action: Id): Promise<void> {
  const rows = await updateUnReads(peer, action)
  if (rows.length)
    tellAuthors(peer, action, rows)?.catch(() => {})
  await setReplySymbols(chatKey(peer, action))
}
