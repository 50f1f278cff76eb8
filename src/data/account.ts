import { useUser } from '@/store/user'
import { handleTabBarBadge } from './badges'
import { findApply } from './friendRequests'
import { followStored } from './stored'
import { readAliases } from './users'

/** Keeps in the stores what any page may show of the signed-in user's database, for as long as the app runs. */
export function followAccount(): void {
  followStored(['Messages', 'Disturbs', 'News'], handleTabBarBadge)
  followStored(['Users'], readAliases)
  followStored(['News'], async db => useUser().applyFriend = await findApply(undefined, db))
}
