import type { Extended, Routes } from '../kernel'
import type { SignInReply } from '@/wire/login'
import type { QvVip } from '@/wire/user'
import { transformPassword } from '@/common/account/password'
import { takeCode } from '../signIn/codes'
import { joinFromPartner, provenPartner } from '../signIn/partner'
import { saltOf } from '../signIn/passwords'
import { unseal } from '../signIn/sealed'
import { signIn } from '../signIn/signIn'
import { boundPartner, memberDays, partnersByTelephone, saltOfPartner } from '../world/partners'

export function qvplUser(route: Routes) {
  route.open.once.post('/qvplUser/authCodeLogin', (visit): Extended<SignInReply> => {
    const telephone = visit.fields.text('areaCode', '') + unseal(visit.fields.text('telephone'))
    takeCode('qvplCode', telephone, visit.fields.text('code'), visit)
    return signIn(joinFromPartner(partnersByTelephone(`qv ${telephone}`)[0]), visit)
  })

  /** Here the password comes as typed. */
  route.open.post('/qvplUser/authLogin', async (visit): Promise<Extended<SignInReply>> => {
    const username = visit.fields.text('telephone').trim()
    const password = await transformPassword(visit.fields.text('password'), saltOfPartner('qv', username) ?? saltOf(username))
    return signIn(joinFromPartner(provenPartner('qv', username, password, visit)), visit)
  })

  route.get('/qvplUser/getUserVipByUid', ({ actor }): QvVip => {
    return { flag: memberDays(boundPartner('qv', actor.id)) > 0 }
  })
}
