/*
 * Signs in users of the partner platform "qv", either by telephone and code or by name and
 * password, and tells whether a user's membership there is running. Both ways first check the
 * credentials, then find or create the local user, and end in the same `signIn`.
 */
import type { ExtendedReply, Routes } from '../kernel'
import type { SignInReply } from '@/wire/login'
import type { QvVip } from '@/wire/user'
import { redeemCode } from '../signIn/codes'
import { decrypt } from '../signIn/decrypt'
import { authenticatePartnerByPlainPassword, findOrCreateLinkedUser, findOrCreatePartnerUser } from '../signIn/partner'
import { signIn } from '../signIn/signIn'
import { linkedPartnerOf, membershipDaysLeft } from '../world/partners'

export function partnerPlatformSignInRoutes(route: Routes) {
  route.open.once.post('/qvplUser/authCodeLogin', (context): ExtendedReply<SignInReply> => {
    // The area code arrives in plain text and only the number is encrypted. The joined form is
    // used for both the code and the user, so the two must not be built differently.
    const telephone = context.fields.text('areaCode', '') + decrypt(context.fields.text('telephone'))
    redeemCode('qvplCode', telephone, context.fields.text('code'), context)
    return signIn(findOrCreatePartnerUser('qv', telephone), context)
  })

  /** Signs in with name and password. Unlike elsewhere, the app sends this password unhashed. */
  route.open.post('/qvplUser/authLogin', async (context): Promise<ExtendedReply<SignInReply>> => {
    const account = await authenticatePartnerByPlainPassword('qv', context.fields.text('telephone').trim(), context.fields.text('password'), context)
    return signIn(findOrCreateLinkedUser(account), context)
  })

  route.get('/qvplUser/getUserVipByUid', ({ actor }): QvVip => {
    // A membership with 0 days left counts as ended.
    return { flag: membershipDaysLeft(linkedPartnerOf('qv', actor.id)) > 0 }
  })
}
