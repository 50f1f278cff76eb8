import type { Routes } from '../kernel'
import { transformPassword } from '@/common/password'
import { Refusal } from '../refusal'
import { forgetTries, mayTry, triedWrong } from '../signIn/attempts'
import { takeCode } from '../signIn/codes'
import { joinFromPartner } from '../signIn/partner'
import { matches } from '../signIn/passwords'
import { unseal } from '../signIn/sealed'
import { signIn } from '../signIn/signIn'
import { boundPartner, partnersByTelephone, partnersByUsername } from '../world/partners'

export function qvplUser(route: Routes) {
  route.open.post('/qvplUser/authCodeLogin', (visit) => {
    const telephone = visit.fields.text('areaCode', '') + unseal(visit.fields.text('telephone'))
    takeCode('qvplCode', telephone, visit.fields.text('code'))
    return signIn(joinFromPartner(partnersByTelephone(`qv ${telephone}`)[0]), visit)
  })

  /** Here the password comes as typed. */
  route.open.post('/qvplUser/authLogin', async (visit) => {
    const tries = `qv ${visit.fields.text('telephone').trim()}`
    mayTry(tries)
    const account = partnersByUsername(tries).at(0)
    if (!account || !matches(await transformPassword(visit.fields.text('password'), account.verifier.salt), account.verifier)) {
      triedWrong(tries)
      throw new Refusal('账号或密码错误')
    }
    forgetTries(tries)
    return signIn(joinFromPartner(account), visit)
  })

  route.get('/qvplUser/getUserVipByUid', ({ actor }) => {
    const account = boundPartner('qv', actor.id)
    return { flag: !!account && account.autoDays > 0, autoDays: account?.autoDays ?? 0 }
  })
}
