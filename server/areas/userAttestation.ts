/*
 * Binds one name and ID card number to an account. `verify` runs its checks before it touches the
 * stored identity, so a refusal leaves the earlier one in place. The other routes only read, from
 * the stored identities or from the linked partner account.
 */
import type { Routes } from '../kernel'
import type { Identity, PartnerIdentity } from '@/wire/userAttestation'
import { FROM_PARTNER } from '@/wire/userAttestation'
import { Refusal } from '../refusal'
import { identities } from '../world/identities'
import { linkedPartnerOf } from '../world/partners'

/**
 * Matches 2 to 20 characters: one Han character at each end and up to 18 between them, where `·`
 * may occur too.
 */
const NAME = /^\p{Script=Han}[\p{Script=Han}·]{0,18}\p{Script=Han}$/u
const CARD_NUMBER = /^(?:\d{15}|\d{17}[\dX])$/

export function identityRoutes(route: Routes) {
  route.post('/userAttestation/userIsVerify', ({ actor }): { flag: boolean } => ({ flag: !!identities.get(actor.id) }))

  route.get('/userAttestation/userAttestationInfo', ({ actor }): Identity | undefined => {
    const existing = identities.get(actor.id)
    return existing && { name: existing.name, cardNo: existing.cardNo }
  })

  route.get('/userAttestation/getKvtUserAttestationInfo', ({ actor }): PartnerIdentity => {
    const account = linkedPartnerOf('kvt', actor.id)
    return account?.cardNo ? { isVerify: true, name: account.name, cardNo: account.cardNo } : { isVerify: false }
  })

  route.post('/userAttestation/verify', ({ actor, fields }) => {
    const name = fields.requiredLine('name', '请输入姓名')
    // A final `x` must be upper case to match `CARD_NUMBER` and to equal the stored number in the
    // duplicate check.
    const cardNo = fields.requiredLine('cardNo', '请输入身份证号').toUpperCase()
    const partner = linkedPartnerOf('kvt', actor.id)
    // Without a linked account, `partner?.name` is undefined and differs from `name`, so
    // `partner.cardNo` isn't reached.
    if (fields.number('isKvtVerify') === FROM_PARTNER && (partner?.name !== name || partner.cardNo !== cardNo))
      throw new Refusal('该实名信息已失效，请重新认证')
    if (!NAME.test(name) || !CARD_NUMBER.test(cardNo))
      throw new Refusal('姓名与身份证号不匹配')
    // The user's own record is skipped, so that the same card can be verified again.
    if (identities.all().some(one => one.id !== actor.id && one.cardNo === cardNo))
      throw new Refusal('该身份证已认证其他账号')
    identities.remove(actor.id)
    identities.add({ id: actor.id, name, cardNo })
  })
}
