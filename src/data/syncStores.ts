import { useUser } from '@/store/user'
import { handleTabBarBadge } from './chats/badges'
import { startLiveQuery } from './liveQuery'
import { findApply } from './people/friendRequests'
import { loadContactNamesIntoStore } from './people/users'

/** Shortest time between two updates of the tab badge */
const BADGE_DELAY_MS = 200

/** Keeps the badges, contact names and friend requests in the stores up to date with the database. */
export function syncStoresWithDatabase(): void {
  startLiveQuery(['Replys', 'News'], handleTabBarBadge, () => BADGE_DELAY_MS)
  startLiveQuery(['Users'], loadContactNamesIntoStore)
  startLiveQuery(['News'], async db => useUser().applyFriend = await findApply(undefined, db))
}
