import type { Visit } from '../kernel'
import type { PartnerAccount } from '../world/partners'
import type { User } from '../world/people'
import { transformPassword } from '@/common/account/password'
import { openAccount } from '../bank/accounts'
import { runFairly } from '../fairQueue'
import { Refusal } from '../refusal'
import { boundPartner, partners, partnersByTelephone, partnersByUsername } from '../world/partners'
import { users, usersByTelephone } from '../world/people'
import { addUser } from './accounts'
import { ensureNotLocked, judge } from './attempts'
import { matches, saltOf, WRONG_PASSWORD } from './passwords'
import { guesserOf } from './sessions'

const subjectOf = (account: Readonly<PartnerAccount>, visit: Visit) => `partner ${account.id} ${guesserOf(userOfPartner(account)?.id, visit)}`

/** The account elsewhere that goes by this name and password */
export function provenPartner(platform: PartnerAccount['platform'], username: string, password: string, visit: Visit): Readonly<PartnerAccount> {
  const account = partnersByUsername(`${platform} ${username}`).at(0)
  if (!account)
    throw new Refusal(WRONG_PASSWORD)
  judge(subjectOf(account, visit), matches(password, account.verifier), WRONG_PASSWORD)
  return account
}

/** The same for a password that comes as typed. Hashing is slow: a locked account is refused before it. */
export async function provenByTypedPassword(platform: PartnerAccount['platform'], username: string, typed: string, visit: Visit): Promise<Readonly<PartnerAccount>> {
  const account = partnersByUsername(`${platform} ${username}`).at(0)
  if (account)
    ensureNotLocked(subjectOf(account, visit))
  const password = await runFairly(visit.request.ip, () => transformPassword(typed, account?.verifier.salt ?? saltOf(username)))
  return provenPartner(platform, username, password, visit)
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

/** The user who has this number there or here */
export function userOfTelephone(platform: PartnerAccount['platform'], telephone: string): Readonly<User> | undefined {
  const account = partnersByTelephone(`${platform} ${telephone}`).at(0)
  return account ? userOfPartner(account) : usersByTelephone(telephone).at(0)
}

/** Signs in whoever has proved a number. One that has no account there yet gets a new one. */
export function joinByTelephone(platform: PartnerAccount['platform'], telephone: string): Readonly<User> {
  const account = partnersByTelephone(`${platform} ${telephone}`).at(0)
  if (account)
    return joinFromPartner(account)
  const user = usersByTelephone(telephone).at(0) ?? addUser({ name: `用户${telephone.slice(-4)}`, telephone })
  if (!boundPartner(platform, user.id))
    openAccount(user, 0, platform)
  return user
}

/** Whoever proves an account elsewhere becomes a user here. */
export function joinFromPartner(account: Readonly<PartnerAccount>): Readonly<User> {
  const user = userOfPartner(account) ?? addUser({ name: account.name, telephone: account.telephone })
  if (!boundPartner(account.platform, user.id))
    bindPartner(account, user.id)
  return user
}
