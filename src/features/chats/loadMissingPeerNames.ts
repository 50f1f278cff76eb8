/*
 * Fetches names that chat rows lack and stores them in the database that was current before the
 * request, even if the account changes meanwhile.
 */
import type { ChatListRow } from '@/data/chats/conversations'
import { FindUserById } from '@/api/friend'
import { editReply } from '@/data/chats/conversations'
import { database } from '@/db/currentDatabase'
import { chatNameOf } from './conversation'

/**
 * Keys pair account and peer, such as `7 42`, so another account asks again.
 */
const requested = new Set<string>()

async function loadPeerName(id: number): Promise<void> {
  const db = database()
  const key = `${db.userId} ${id}`
  if (requested.has(key))
    return
  requested.add(key)
  try {
    const name = (await FindUserById(id)).data?.name ?? ''
    // Without a name nothing is stored, but the key stays, so later calls skip this peer.
    if (name)
      await editReply({ type: 'chat', sender: id }, { name }, db)
  }
  catch (error) {
    console.debug('name', error)
    // After a failure, a later call may try again.
    requested.delete(key)
  }
}

/** Loads and stores the names missing in the chat list: those of people who aren't contacts. */
export function loadMissingPeerNames(chats: readonly ChatListRow[]): void {
  for (const chat of chats) {
    if (chat.type === 'chat' && !chatNameOf(chat))
      loadPeerName(chat.sender)
  }
}
