import { DAY_MS } from '@/common/time/time'
import { quorvelName } from '../bank/accounts'
import { addMemberDays } from '../bank/membership'
import { payVerifierOf, SEEDED_PAY_PASSWORD } from '../bank/payPassword'
import { now } from '../clock'
import { partners } from '../world/partners'
import { users } from '../world/people'
import { seededVerifier, telephoneOf } from './people'

/** Whose identity the sister platform has checked */
const CHECKED: Record<string, string> = { KM100001: '11010119900307123X', KM100002: '330106198811020018' }

/** Who has an account of the sister platform, but hasn't bound it */
const UNBOUND = 2

/** Accounts elsewhere: everybody's but one's is bound, and one belongs to somebody who isn't here yet. */
export async function seedPartners(): Promise<void> {
  const verifier = await seededVerifier()
  const payPassword = payVerifierOf(SEEDED_PAY_PASSWORD)
  for (const { id, name, telephone, userBoundType } of users.all()) {
    const username = quorvelName(id)
    const isBound = id !== UNBOUND
    partners.add({
      platform: 'kvt',
      username,
      name,
      telephone,
      uid: isBound ? id : 0,
      verifier,
      payPassword,
      cardNo: CHECKED[username],
      memberUntil: 0,
      convertNum: isBound ? 1280 : 0,
    })
    if (isBound && userBoundType === 'kvt')
      addMemberDays(id, 180)
  }
  const elsewhere = { verifier, payPassword, memberUntil: 0, convertNum: 0 }
  partners.add({ ...elsewhere, platform: 'kvt', username: 'JX200001', name: '顾南', telephone: '+8613900000001', uid: 0 })
  partners.add({ ...elsewhere, platform: 'qv', username: 'KM300001', name: '陈雨', telephone: telephoneOf(0), uid: 1, memberUntil: now() + 180 * DAY_MS, convertNum: 1280 })
  partners.add({ ...elsewhere, platform: 'qv', username: 'KM300002', name: '温言', telephone: '+8613900000002', uid: 0 })
}
