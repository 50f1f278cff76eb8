import type { Extended, Routes } from '../kernel'
import type { SignInReply } from '@/wire/login'
import type { QvVip } from '@/wire/user'
import { takeCode } from '../signIn/codes'
import { joinByTelephone, joinFromPartner, provenByTypedPassword } from '../signIn/partner'
import { unseal } from '../signIn/sealed'
import { signIn } from '../signIn/signIn'
import { boundPartner, memberDays } from '../world/partners'

export function qvplUser(route: Routes) {
  route.open.once.post('/qvplUser/authCodeLogin', (visit): Extended<SignInReply> => {
    const telephone = visit.fields.text('areaCode', '') + unseal(visit.fields.text('telephone'))
    takeCode('qvplCode', telephone, visit.fields.text('code'), visit)
    return signIn(joinByTelephone('qv', telephone), visit)
  })

  /** Here the password comes as typed. */
  route.open.post('/qvplUser/authLogin', async (visit): Promise<Extended<SignInReply>> => {
    const account = await provenByTypedPassword('qv', visit.fields.text('telephone').trim(), visit.fields.text('password'), visit)
    return signIn(joinFromPartner(account), visit)
  })

  route.get('/qvplUser/getUserVipByUid', ({ actor }): QvVip => {
    return { flag: memberDays(boundPartner('qv', actor.id)) > 0 }
  })
}
