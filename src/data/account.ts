import { useUser } from '@/store/user'
import { handleTabBarBadge } from './chats/badges'
import { findApply } from './people/friendRequests'
import { readAliases } from './people/users'
import { followStored } from './stored'

/** A number on a tab may come a moment later than the message that it counts. */
const BADGE_MS = 200

/** Keeps in the stores what any page may show of the signed-in user's database, for as long as the app runs. */
export function followAccount(): void {
  followStored(['Replys', 'News'], handleTabBarBadge, () => BADGE_MS)
  followStored(['Users'], readAliases)
  followStored(['News'], async db => useUser().applyFriend = await findApply(undefined, db))
}
