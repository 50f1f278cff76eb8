import type { OfficialWebhookMessage } from '@/wire/officialAccount'
import { serverNow } from '@/common/time/serverTime'
import { storeMessagesAndUpdateChats } from '@/data/messages/receive'
import { findOfficial } from '@/data/people/officials'
import { database } from '@/db/currentDatabase'
import { FORMAT } from '@/wire/formats'
import { ACTION } from '@/wire/packets'
import { sendText, serializeReplyFromOfficial } from './sendToOfficial'

/**
 * Stores a reply from an official account in its chat if the user follows the account. The reply is dated after
 * `newestTime`, the time of the chat's latest message, so that it appears below it.
 */
export async function storeOfficialReply(id: number, format: number, content: string, newestTime: () => number, db = database()): Promise<void> {
  if (!await findOfficial(id, db))
    return
  const now = serverNow()
  await storeMessagesAndUpdateChats([{ id: now, timestamp: Math.max(now, newestTime() + 1), action: ACTION.officialMessage, sender: id, receiver: db.userId, format, content, title: '', isLocal: 1 }], db)
}

/** Sends a message to an official account and stores the account's reply. The message itself isn't stored. */
export async function askOfficialAndStoreReply(id: number, webhook: string, message: OfficialWebhookMessage, newestTime: () => number): Promise<void> {
  const db = database()
  const answer = await sendText(id, webhook, message)
  if (answer && !db.closed)
    await storeOfficialReply(id, Number(answer.format) || FORMAT.text, serializeReplyFromOfficial(answer), newestTime, db)
}
