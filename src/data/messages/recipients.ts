import type { ChatReference } from '../types'
import { toJsonList } from '@/db/conditions'
import { database } from '@/db/currentDatabase'
import { formatChatKey } from '../chats/chatReference'
import { findAllChats } from '../chats/conversations'
import { findGroups } from '../people/groups'
import { findFriends } from '../people/users'

/** A user or group to which messages can be forwarded */
export type Recipient = ChatReference & { name: string, alias: string }

/** Users and groups from the chat list, without ended chats and notices */
export async function findChatsAsRecipients(db = database()): Promise<Recipient[]> {
  const chats = await findAllChats(db)
  return chats.flatMap(({ type, sender: id, name, alias, remove }) => {
    const isOpen = (type === 'chat' || type === 'group') && remove !== 1 && (name || alias)
    return isOpen ? [{ type, id, name, alias: type === 'group' ? '' : alias }] : []
  })
}

export async function findAllContactsAsRecipients(db = database()): Promise<Recipient[]> {
  const friends = await findFriends('', undefined, db)
  return friends.map(({ id, name, alias }) => ({ type: 'chat', id, name, alias }))
}

export async function findAllGroupsAsRecipients(db = database()): Promise<Recipient[]> {
  const groups = await findGroups('', db)
  return groups.map(({ id, name }) => ({ type: 'group', id, name, alias: '' }))
}

/** Returns the given chats in which the user can no longer write, as the friendship or membership has ended. */
export async function findEndedChatsAmong<Target extends ChatReference>(targets: Target[], db = database()): Promise<Target[]> {
  const endedChats = await db.all<ChatReference>(`SELECT type, sender AS id FROM Replys WHERE remove = 1 AND type || ' ' || sender IN (SELECT value FROM json_each(?))`, [toJsonList(targets.map(formatChatKey))])
  const endedKeys = new Set(endedChats.map(formatChatKey))
  return targets.filter(target => endedKeys.has(formatChatKey(target)))
}
