import { DAY_MS } from '@/common/time/time'
import { addMembershipDays } from '../bank/membership'
import { derivePartnerAccountUsername } from '../bank/partnerAccounts'
import { hashPayPassword, SEEDED_PAY_PASSWORD } from '../bank/payPassword'
import { now } from '../clock'
import { partners } from '../world/partners'
import { users } from '../world/people'
import { seededPasswordVerifier, seededTelephone } from './people'

/** Identity card numbers that the sister platform has verified, by user name on that platform */
const VERIFIED: Record<string, string> = { KM100001: '11010119900307123X', KM100002: '330106198811020018' }

/** The user who hasn't linked an account on the sister platform, to try out linking */
const UNLINKED_USER = 2

/**
 * Creates accounts on the two platforms whose members can sign in here: the sister platform ("kvt") and the partner
 * ("qv"). All users but one have linked an account on the sister platform. Two accounts belong to people who haven't
 * joined Mivora yet.
 */
export async function seedPartnerPlatformAccounts(): Promise<void> {
  const verifier = await seededPasswordVerifier()
  const payPassword = hashPayPassword(SEEDED_PAY_PASSWORD)
  for (const { id, name, telephone, userBoundType } of users.all()) {
    const username = derivePartnerAccountUsername(id)
    const isBound = id !== UNLINKED_USER
    partners.add({
      platform: 'kvt',
      username,
      name,
      telephone,
      uid: isBound ? id : 0,
      verifier,
      payPassword,
      cardNo: VERIFIED[username],
      memberUntil: 0,
      convertNum: isBound ? 1280 : 0,
    })
    if (isBound && userBoundType === 'kvt')
      addMembershipDays(id, 180)
  }
  const elsewhere = { verifier, payPassword, memberUntil: 0, convertNum: 0 }
  partners.add({ ...elsewhere, platform: 'kvt', username: 'JX200001', name: '顾南', telephone: '+8613900000001', uid: 0 })
  partners.add({ ...elsewhere, platform: 'qv', username: 'KM300001', name: '陈雨', telephone: seededTelephone(0), uid: 1, memberUntil: now() + 180 * DAY_MS, convertNum: 1280 })
  partners.add({ ...elsewhere, platform: 'qv', username: 'KM300002', name: '温言', telephone: '+8613900000002', uid: 0 })
}
