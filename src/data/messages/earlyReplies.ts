/*
 * Repairs replies that came in ahead of the message they quote. Call it after the batch has been
 * stored, since both the quoted message and the replies are looked up in the `Messages` table.
 * Unresolved replies are kept only in memory, so they are forgotten when the app restarts.
 */
import type { MessageWithFile, NewMessage } from '../types'
import type { Database } from '@/db/database'
import { IN_LIST, toJsonList } from '@/db/conditions'
import { emitAppEvent } from '@/frame/appEvents'
import { chatReferenceOfMessage, isSameChat } from '../chats/chatReference'
import { parseMessageTitleJson } from '../content/messageTitle'
import { serializeQuote } from './messageRow'
import { SELECT_MESSAGE_WITH_FILE } from './messageWithFile'

/** Replies that arrived before the message they quote, by the id of the quoted message */
const earlyReplies = new Map<number, NewMessage[]>()

/** Adds new messages as quotes to replies that arrived before them, and remembers new replies without a quote. */
export async function addQuotesToEarlyReplies(newMessages: NewMessage[], db: Database): Promise<void> {
  for (const row of newMessages) {
    // The cheap text check avoids parsing every title. A missing, zero or non-numeric `qt` gives a
    // falsy value, and the row is not remembered.
    const quotedId = !row.quote && row.title.includes('"qt"') && Number(parseMessageTitleJson(row.title).qt)
    if (quotedId)
      earlyReplies.set(quotedId, [...earlyReplies.get(quotedId) ?? [], row])
  }
  const quotedIds = earlyReplies.size ? newMessages.map(({ messageId }) => messageId).filter(id => earlyReplies.has(id)) : []
  if (!quotedIds.length)
    return
  const quoted = await db.all<MessageWithFile>(`${SELECT_MESSAGE_WITH_FILE} WHERE messageId ${IN_LIST}`, [toJsonList(quotedIds)])
  for (const row of quoted) {
    const chat = chatReferenceOfMessage(row, db.userId)
    const replyIds = earlyReplies.get(row.messageId)!.filter(reply => isSameChat(chatReferenceOfMessage(reply, db.userId), chat)).map(({ messageId }) => messageId)
    // Several replies can wait for one message, so a single statement gives them all the same
    // serialized quote.
    await db.run(`UPDATE Messages SET quote = ? WHERE messageId ${IN_LIST}`, [serializeQuote(row), toJsonList(replyIds)])
    emitAppEvent('updateMessageList', { ...chat, changed: replyIds })
  }
  quotedIds.forEach(id => earlyReplies.delete(id))
}
