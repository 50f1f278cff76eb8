import type { OfficialWebhookMessage } from '@/wire/officialAccount'
import { serverNow } from '@/common/time/serverTime'
import { storeMessages } from '@/data/messages/receive'
import { findOfficial } from '@/data/people/officials'
import { database } from '@/db/currentDatabase'
import { FORMAT } from '@/wire/formats'
import { ACTION } from '@/wire/packets'
import { sendText, serializeOfficialReply } from './sendToOfficial'

/**
 * Creates the functions for chatting with an official account. Replies are stored only while the user follows it, and
 * are dated after `newestTime`, the time of the latest message.
 */
export function createOfficialChat(id: number, newestTime: () => number) {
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
      await storeReply(Number(answer.format) || FORMAT.text, serializeOfficialReply(answer), db)
  }

  return { storeReply, sendMessage }
}
