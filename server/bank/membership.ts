import { partners } from '../world/partners'
import { users } from '../world/people'
import { accountOf } from './payPassword'

/** Adds days of membership, or takes some away. A member of the partner keeps that badge. */
export function addMemberDays(uid: number, days: number): void {
  const account = accountOf(uid)
  const autoDays = Math.max(0, account.autoDays + days)
  partners.change(account.id, { autoDays })
  if (users.get(uid)?.userBoundType !== 'qvpl')
    users.change(uid, { isVip: autoDays > 0, userBoundType: autoDays > 0 ? 'kvt' : '' })
}
