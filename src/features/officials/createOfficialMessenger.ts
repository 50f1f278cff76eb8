import type { OfficialWebhookMessage } from '@/wire/officialAccount'
import { serverNow } from '@/common/time/serverTime'
import { storeMessages } from '@/data/messages/receive'
import { findOfficial } from '@/data/people/officials'
import { database } from '@/db/currentDatabase'
import { FORMAT } from '@/wire/formats'
import { ACTION } from '@/wire/packets'
import { sendText, serializeReplyFromOfficial } from './sendToOfficial'

/**
 * Creates the functions that send messages to an official account and store its replies. Replies are stored only while
 * the user follows the account, and are dated after `newestTime`, the time of the chat's latest message, so that they
 * appear below it.
 */
export function createOfficialMessenger(id: number, newestTime: () => number) {
  async function storeReply(format: number, content: string, db = database()): Promise<void> {
    if (!await findOfficial(id, db))
      return
    const now = serverNow()
    await storeMessages([{ id: now, timestamp: Math.max(now, newestTime() + 1), action: ACTION.officialMessage, sender: id, receiver: db.userId, format, content, title: '', isLocal: 1 }], db)
  }

  async function sendMessage(webhook: string, message: OfficialWebhookMessage): Promise<void> {
    const db = database()
    const answer = await sendText(id, webhook, message)
    if (answer && !db.closed)
      await storeReply(Number(answer.format) || FORMAT.text, serializeReplyFromOfficial(answer), db)
  }

  return { storeReply, sendMessage }
}
