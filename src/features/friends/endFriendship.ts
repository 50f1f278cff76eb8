import type { Id } from '@/common/ids'
import { deleteFriend as requestFriendRemoval } from '@/api/friend'
import { deleteReply } from '@/data/chats/conversations'
import { deleteMessage } from '@/data/messages/messages'
import { deleteFriend } from '@/data/people/users'
import { database } from '@/db/currentDatabase'
import { ACTION } from '@/wire/packets'

/**
 * Removes a friend on the server, and then the contact and the chat on this device. Doesn't ask for confirmation: the
 * caller does.
 */
export async function endFriendship(id: Id): Promise<void> {
  const db = database()
  await requestFriendRemoval(id)
  await db.transaction(async (tx) => {
    await deleteFriend(id, tx)
    await deleteMessage(id, ACTION.message, tx)
    await deleteReply(id, ACTION.message, tx)
  })
}
