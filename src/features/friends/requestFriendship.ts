import type { FriendApplicationForm } from '@/wire/friend'
import { applyFriend, groupApply } from '@/api/friend'
import { emitAppEvent } from '@/frame/appEvents'
import { setItem } from '@/store/cache'

declare module '@/frame/appEvents' {
  interface AppEvents {
    /** The user's relationship to this person has changed on the server. */
    get_userInfo: number
  }
}

/** Sends a friend request, by way of a common group if `byGroup`. */
export async function requestFriendship(form: FriendApplicationForm, byGroup: boolean): Promise<void> {
  // Allows the message that explains why a blocked user can't send requests.
  setItem('isBlackTipShow', true)
  await (byGroup ? groupApply : applyFriend)(form)
  emitAppEvent('get_userInfo', Number(form.id))
}
