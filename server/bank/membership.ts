import { DAY_MS } from '@/common/time/time'
import { due, now } from '../clock'
import { boundPartner, memberDays, partners } from '../world/partners'
import { users } from '../world/people'
import { accountOf } from './payPassword'

/** What others see of a membership. A member of the partner keeps that badge. */
function showBadge(uid: number): void {
  const isMember = memberDays(boundPartner('kvt', uid)) > 0
  if (users.get(uid) && users.get(uid)?.userBoundType !== 'qvpl')
    users.change(uid, { isVip: isMember, userBoundType: isMember ? 'kvt' : '' })
}

const end = due('membershipEnds', showBadge)

/** Adds days to a membership, which begins now where there is none, or takes some away. */
export function addMemberDays(uid: number, days: number): void {
  const { id, memberUntil } = accountOf(uid)
  const until = Math.max(memberUntil, now()) + days * DAY_MS
  partners.change(id, { memberUntil: until })
  showBadge(uid)
  end.at(until, uid)
}
