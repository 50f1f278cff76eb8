import type { Routes } from '../kernel'
import { transformPassword } from '@/common/password'
import { takeCode } from '../signIn/codes'
import { joinFromPartner, provenPartner } from '../signIn/partner'
import { saltOf } from '../signIn/passwords'
import { unseal } from '../signIn/sealed'
import { signIn } from '../signIn/signIn'
import { boundPartner, partnersByTelephone } from '../world/partners'

export function qvplUser(route: Routes) {
  route.open.post('/qvplUser/authCodeLogin', (visit) => {
    const telephone = visit.fields.text('areaCode', '') + unseal(visit.fields.text('telephone'))
    takeCode('qvplCode', telephone, visit.fields.text('code'))
    return signIn(joinFromPartner(partnersByTelephone(`qv ${telephone}`)[0]), visit)
  })

  /** Here the password comes as typed. */
  route.open.post('/qvplUser/authLogin', async (visit) => {
    const username = visit.fields.text('telephone').trim()
    const password = await transformPassword(visit.fields.text('password'), saltOf(username))
    return signIn(joinFromPartner(provenPartner('qv', username, password)), visit)
  })

  route.get('/qvplUser/getUserVipByUid', ({ actor }) => {
    const account = boundPartner('qv', actor.id)
    return { flag: !!account && account.autoDays > 0, autoDays: account?.autoDays ?? 0 }
  })
}
