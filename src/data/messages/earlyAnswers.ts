/*
 * Fills in the quotes of answers that were stored before the message they refer to. Rows without a
 * quote wait in a map in memory under the missing id; once a batch contains that id, the quoted
 * message is read from the database, the waiting answers of its chat are updated and the change is
 * announced.
 */
import type { MessageWithFile, NewMessage } from '../types'
import type { Database } from '@/db/engine'
import { IN_LIST, list } from '@/db/conditions'
import { raise } from '@/frame/news'
import { chatOf, sameChat } from '../chats/chatKind'
import { readTitle } from '../content/messageTitle'
import { quoteOf } from './messageRow'
import { MESSAGE_WITH_FILE } from './messageWithFile'

/** Answers that have come before what they answer to, by the id of the message that is missing */
const early = new Map<number, NewMessage[]>()

/** Lets answers quote what has been stored only now. */
export async function completeAnswers(fresh: NewMessage[], db: Database): Promise<void> {
  for (const row of fresh) {
    const missing = !row.quote && row.title.includes('"qt"') && Number(readTitle(row.title).qt)
    if (missing)
      early.set(missing, [...early.get(missing) ?? [], row])
  }
  // Runs after the whole batch has been registered, so an answer and its target may arrive
  // together, in either order.
  const found = early.size ? fresh.map(({ messageId }) => messageId).filter(id => early.has(id)) : []
  if (!found.length)
    return
  const quoted = await db.all<MessageWithFile>(`${MESSAGE_WITH_FILE} WHERE messageId ${IN_LIST}`, [list(found)])
  for (const row of quoted) {
    const chat = chatOf(row, db.userId)
    // An id alone is not enough: an answer from another chat gets no quote.
    const answers = early.get(row.messageId)!.filter(answer => sameChat(chatOf(answer, db.userId), chat)).map(({ messageId }) => messageId)
    await db.run(`UPDATE Messages SET quote = ? WHERE messageId ${IN_LIST}`, [quoteOf(row), list(answers)])
    raise('updateMessageList', { ...chat, changed: answers })
  }
  found.forEach(id => early.delete(id))
}
