import type { Id } from '@/common/ids'
import { deleteFriend as requestFriendRemoval } from '@/api/friend'
import { deleteChat } from '@/data/messages/deleteChat'
import { deleteFriend } from '@/data/people/users'
import { database } from '@/db/currentDatabase'
import { messageQueue } from '@/messaging/queues'
import { ACTION } from '@/wire/packets'

/**
 * Removes a friend on the server, and then the contact and the chat on this device. Doesn't ask for confirmation: the
 * caller does.
 */
export async function endFriendship(id: Id): Promise<void> {
  const db = database()
  await requestFriendRemoval(id)
  // Messages that are just being stored would bring the chat back, so the deletion waits for them.
  await messageQueue(() => db.transaction(async (tx) => {
    await deleteFriend(id, tx)
    await deleteChat(id, ACTION.message, tx)
  }))
}
