import { DAY_MS } from '@/common/time/time'
import { defineDelayedJob, now } from '../clock'
import { linkedPartnerOf, membershipDaysLeft, partners } from '../world/partners'
import { users } from '../world/people'
import { getPointsAccountOrThrow } from './payPassword'

/**
 * Shows or hides the member badge that others see beside a user's name. When a membership has ended, the skin for
 * members is replaced, too. Members through the partner keep both.
 */
function updateMemberBadgeAndSkin(uid: number): void {
  const user = users.get(uid)
  if (!user || user.userBoundType === 'qvpl')
    return
  const isMember = membershipDaysLeft(linkedPartnerOf('kvt', uid)) > 0
  const theme = !isMember && user.theme === 'vip' ? 'classics' : user.theme
  users.change(uid, { isVip: isMember, userBoundType: isMember ? 'kvt' : '', theme })
}

const membershipEnd = defineDelayedJob('membershipEnds', updateMemberBadgeAndSkin)

/** Extends a membership, starts one now if there is none, or shortens it with negative days. */
export function addMembershipDays(uid: number, days: number): void {
  const { id, memberUntil } = getPointsAccountOrThrow(uid)
  const until = Math.max(memberUntil, now()) + days * DAY_MS
  partners.change(id, { memberUntil: until })
  updateMemberBadgeAndSkin(uid)
  membershipEnd.scheduleAt(until, uid)
}
