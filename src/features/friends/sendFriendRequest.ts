import type { FriendApplicationForm } from '@/wire/friend'
import { applyFriend, groupApply } from '@/api/friend'
import { emitAppEvent } from '@/frame/appEvents'
import { setItem } from '@/store/cache'

declare module '@/frame/appEvents' {
  interface AppEvents {
    /** The user's relationship to the person with this id has changed on the server. */
    get_userInfo: number
  }
}

/** Sends a friend request. `byGroup`: to a member of a common group */
export async function sendFriendRequest(form: FriendApplicationForm, byGroup: boolean): Promise<void> {
  // If the other person has blocked the user, the request fails. The app shows why only if `isBlackTipShow` is set.
  setItem('isBlackTipShow', true)
  await (byGroup ? groupApply : applyFriend)(form)
  emitAppEvent('get_userInfo', Number(form.id))
}
