import { DAY_MS } from '@/common/time/time'
import { defineDelayedJob, now } from '../clock'
import { linkedPartnerOf, membershipDaysLeft, partners } from '../world/partners'
import { users } from '../world/people'
import { getPointsAccountOrThrow } from './payPassword'

/**
 * Shows or hides the member badge that others see beside a user's name. Members through the partner keep the partner's
 * badge.
 */
function updateMemberBadge(uid: number): void {
  const isMember = membershipDaysLeft(linkedPartnerOf('kvt', uid)) > 0
  if (users.get(uid) && users.get(uid)?.userBoundType !== 'qvpl')
    users.change(uid, { isVip: isMember, userBoundType: isMember ? 'kvt' : '' })
}

const membershipEnd = defineDelayedJob('membershipEnds', updateMemberBadge)

/** Extends a membership, starts one now if there is none, or shortens it with negative days. */
export function addMembershipDays(uid: number, days: number): void {
  const { id, memberUntil } = getPointsAccountOrThrow(uid)
  const until = Math.max(memberUntil, now()) + days * DAY_MS
  partners.change(id, { memberUntil: until })
  updateMemberBadge(uid)
  membershipEnd.scheduleAt(until, uid)
}
