import type { Stored } from './stored'
import { useUser } from '@/store/user'
import { handleTabBarBadge } from './badges'
import { CHAT_TABLES, updateReply } from './conversations'
import { findApply } from './friendRequests'
import { followStored } from './stored'
import { readAliases } from './users'

let chats: Stored<void> | undefined

/** The list of chats in the store: what it shows while it has no row, and another try */
export const followChats = () => chats ??= followStored(CHAT_TABLES, updateReply)

/** Keeps in the stores what any page may show of the signed-in user's database, for as long as the app runs. */
export function followAccount(): void {
  // Whoever opens the app sees the chats before everything else.
  followChats()
  followStored(['Messages', 'Disturbs', 'News'], handleTabBarBadge)
  followStored(['Users'], readAliases)
  followStored(['News'], async db => useUser().applyFriend = await findApply(undefined, db))
}
