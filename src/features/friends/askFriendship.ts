import type { FriendApplicationForm } from '@/wire/friend'
import { applyFriend, groupApply } from '@/api/friend'
import { raise } from '@/frame/news'
import { setItem } from '@/store/cache'

declare module '@/frame/news' {
  interface News {
    /** What the server says of this user has changed by something that the signed-in one did. */
    get_userInfo: number
  }
}

/** Asks somebody to become a friend, as a member of a common group where there is one. */
export async function askFriendship(form: FriendApplicationForm, byGroup: boolean): Promise<void> {
  // Who was blocked by the other side reads why nothing was sent.
  setItem('isBlackTipShow', true)
  await (byGroup ? groupApply : applyFriend)(form)
  raise('get_userInfo', Number(form.id))
}
