import type { ChatKey } from '../types'
import { list } from '@/db/conditions'
import { database } from '@/db/session'
import { chatCode } from '../chats/chatKind'
import { findChats } from '../chats/conversations'
import { findGroups } from '../people/groups'
import { findFriends } from '../people/users'

/** A person or a group that messages can be handed on to */
export type Recipient = ChatKey & { name: string, alias: string }

/** Those whom the user talks with, in the order of the conversation list; nobody who has gone, and no notices. */
export async function recentRecipients(db = database()): Promise<Recipient[]> {
  const chats = await findChats(db)
  return chats.flatMap(({ type, sender: id, name, alias, remove }) => {
    const isOpen = (type === 'chat' || type === 'group') && remove !== 1 && (name || alias)
    return isOpen ? [{ type, id, name, alias: type === 'group' ? '' : alias }] : []
  })
}

export async function friendRecipients(db = database()): Promise<Recipient[]> {
  const friends = await findFriends('', undefined, db)
  return friends.map(({ id, name, alias }) => ({ type: 'chat', id, name, alias }))
}

export async function groupRecipients(db = database()): Promise<Recipient[]> {
  const groups = await findGroups('', db)
  return groups.map(({ id, name }) => ({ type: 'group', id, name, alias: '' }))
}

/** Those that the user can no longer write to: the friendship or the membership has ended. */
export async function goneAmong<Target extends ChatKey>(targets: Target[], db = database()): Promise<Target[]> {
  const gone = await db.all<ChatKey>(`SELECT type, sender AS id FROM Replys WHERE remove = 1 AND type || ' ' || sender IN (SELECT value FROM json_each(?))`, [list(targets.map(chatCode))])
  const codes = new Set(gone.map(chatCode))
  return targets.filter(target => codes.has(chatCode(target)))
}
