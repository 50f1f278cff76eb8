/*
 * Follows and leaves official accounts: the server is asked first and the local database changed
 * afterwards, so that a rejected request leaves local data as it was.
 */
import type { Id } from '@/common/ids'
import type { OfficialRecord } from '@/wire/account'
import { follow as askToFollow, unFollow as askToLeave } from '@/api/officialAccount'
import { serverNow } from '@/common/time/serverTime'
import { deleteReply } from '@/data/chats/conversations'
import { deleteMessage } from '@/data/messages/messages'
import { storeMessagesAndUpdateChats } from '@/data/messages/receive'
import { insertMicro, unfollowMicro } from '@/data/people/officials'
import { database } from '@/db/currentDatabase'
import { ACTION } from '@/wire/packets'

/** Follows an official account and creates its chat, with the account's greeting as first message. Opens no page. */
export async function followOfficialAndCreateChat(official: OfficialRecord): Promise<void> {
  // Taken before the request, so that both writes go to the same database even if the current one
  // changes meanwhile.
  const db = database()
  await askToFollow(official.id)
  await insertMicro(official, db)
  const now = serverNow()
  // An account without a greeting still gets its message, with empty content.
  await storeMessagesAndUpdateChats([{ id: now, timestamp: now, action: ACTION.officialMessage, sender: official.id, receiver: db.userId, content: official.greet ?? '', format: 0, isLocal: 1, title: '' }], db)
}

export async function unfollowOfficialAndDeleteChat(id: Id): Promise<void> {
  const db = database()
  await askToLeave(id)
  // One transaction, so that the follow, the chat and its messages disappear together or not at
  // all.
  await db.transaction(async (tx) => {
    await unfollowMicro(id, tx)
    await deleteReply(id, ACTION.officialMessage, tx)
    await deleteMessage(id, ACTION.officialMessage, tx)
  })
}
