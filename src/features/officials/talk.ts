import type { OfficialWebhookMessage } from '@/wire/officialAccount'
import { serverNow } from '@/common/time/serverTime'
import { storeMessages } from '@/data/messages/receive'
import { findOfficial } from '@/data/people/officials'
import { database } from '@/db/session'
import { FORMAT } from '@/wire/formats'
import { ACTION } from '@/wire/packets'
import { contentOf, sendText } from './ask'

/**
 * The talk with an account. What it answers counts as its message for as long as the user follows it, and stands below
 * what was said before: `newestTime` tells when that was.
 */
export function talkWith(id: number, newestTime: () => number) {
  async function hear(format: number, content: string, db = database()): Promise<void> {
    if (!await findOfficial(id, db))
      return
    const now = serverNow()
    await storeMessages([{ id: now, timestamp: Math.max(now, newestTime() + 1), action: ACTION.officialMessage, sender: id, receiver: db.userId, format, content, title: '', isLocal: 1 }], db)
  }

  async function ask(webhook: string, message: OfficialWebhookMessage): Promise<void> {
    const db = database()
    const answer = await sendText(id, webhook, message)
    if (answer && !db.closed)
      await hear(Number(answer.format) || FORMAT.text, contentOf(answer), db)
  }

  return { hear, ask }
}
