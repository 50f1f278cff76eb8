import type { MessageWithFile, NewMessage } from '../types'
import type { Database } from '@/db/database'
import { IN_LIST, toJsonList } from '@/db/conditions'
import { emitAppEvent } from '@/frame/appEvents'
import { chatOf, isSameChat } from '../chats/chatKind'
import { parseMessageTitle } from '../content/messageTitle'
import { serializeQuote } from './messageRow'
import { SELECT_MESSAGE_WITH_FILE } from './messageWithFile'

/** Replies that arrived before the quoted message, by the id of that message */
const earlyReplies = new Map<number, NewMessage[]>()

/** Adds the quoted message to replies that arrived before it. */
export async function addMissingQuotes(newMessages: NewMessage[], db: Database): Promise<void> {
  for (const row of newMessages) {
    const missing = !row.quote && row.title.includes('"qt"') && Number(parseMessageTitle(row.title).qt)
    if (missing)
      earlyReplies.set(missing, [...earlyReplies.get(missing) ?? [], row])
  }
  const found = earlyReplies.size ? newMessages.map(({ messageId }) => messageId).filter(id => earlyReplies.has(id)) : []
  if (!found.length)
    return
  const quoted = await db.all<MessageWithFile>(`${SELECT_MESSAGE_WITH_FILE} WHERE messageId ${IN_LIST}`, [toJsonList(found)])
  for (const row of quoted) {
    const chat = chatOf(row, db.userId)
    const replyIds = earlyReplies.get(row.messageId)!.filter(answer => isSameChat(chatOf(answer, db.userId), chat)).map(({ messageId }) => messageId)
    await db.run(`UPDATE Messages SET quote = ? WHERE messageId ${IN_LIST}`, [serializeQuote(row), toJsonList(replyIds)])
    emitAppEvent('updateMessageList', { ...chat, changed: replyIds })
  }
  found.forEach(id => earlyReplies.delete(id))
}
