import type { Visit } from '../kernel'
import type { PartnerAccount } from '../world/partners'
import type { User } from '../world/people'
import { Refusal } from '../refusal'
import { boundPartner, partners, partnersByUsername } from '../world/partners'
import { users, usersByTelephone } from '../world/people'
import { addUser } from './accounts'
import { judge } from './attempts'
import { matches, WRONG_PASSWORD } from './passwords'
import { guesserOf } from './sessions'

/** The account elsewhere that goes by this name and password */
export function provenPartner(platform: PartnerAccount['platform'], username: string, password: string, visit: Visit): Readonly<PartnerAccount> {
  const account = partnersByUsername(`${platform} ${username}`).at(0)
  if (!account)
    throw new Refusal(WRONG_PASSWORD)
  judge(`partner ${account.id} ${guesserOf(userOfPartner(account)?.id, visit)}`, matches(password, account.verifier), WRONG_PASSWORD)
  return account
}

/** The user of an account elsewhere, when one is here already: the bound one, or the one with its number. */
export function userOfPartner(account: Readonly<PartnerAccount>): Readonly<User> | undefined {
  return users.get(account.uid) ?? usersByTelephone(account.telephone).at(0)
}

export function bindPartner(account: Readonly<PartnerAccount>, uid: number): void {
  if (account.uid === uid)
    return
  if (users.get(account.uid))
    throw new Refusal('该账号已被其他用户绑定')
  if (boundPartner(account.platform, uid))
    throw new Refusal('您已绑定其他账号')
  partners.change(account.id, { uid })
}

/** Whoever proves an account elsewhere becomes a user here. */
export function joinFromPartner(account: Readonly<PartnerAccount>): Readonly<User> {
  const user = userOfPartner(account) ?? addUser({ name: account.name, telephone: account.telephone })
  if (!boundPartner(account.platform, user.id))
    bindPartner(account, user.id)
  return user
}
