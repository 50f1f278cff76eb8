import type { RequestContext } from '../kernel'
import type { LinkedAccount } from '../world/partners'
import type { User } from '../world/people'
import { hashWithSalt } from '@/common/account/hashPassword'
import { createPartnerAccount } from '../bank/accounts'
import { runFairly } from '../fairQueue'
import { Refusal } from '../refusal'
import { linkedPartnerOf, partners, partnersByTelephone, partnersByUsername } from '../world/partners'
import { users, usersByTelephone } from '../world/people'
import { addUser } from './accounts'
import { checkAttempt, ensureNotLocked } from './attempts'
import { isRightPassword, passwordSaltOf, WRONG_PASSWORD } from './passwords'
import { attemptSourceOf } from './sessions'

const attemptSubjectOf = (account: Readonly<LinkedAccount>, context: RequestContext) => `partner ${account.id} ${attemptSourceOf(userOfPartner(account)?.id, context)}`

/** Returns the partner account with this name and password, or throws. */
export function authenticatePartner(platform: LinkedAccount['platform'], username: string, password: string, context: RequestContext): Readonly<LinkedAccount> {
  const account = partnersByUsername(`${platform} ${username}`).at(0)
  if (!account)
    throw new Refusal(WRONG_PASSWORD)
  checkAttempt(attemptSubjectOf(account, context), isRightPassword(password, account.verifier), WRONG_PASSWORD)
  return account
}

/** Like `authenticatePartner`, for a plain password. Hashing is slow, so a locked account is rejected first. */
export async function authenticatePartnerByPlainPassword(platform: LinkedAccount['platform'], username: string, typed: string, context: RequestContext): Promise<Readonly<LinkedAccount>> {
  const account = partnersByUsername(`${platform} ${username}`).at(0)
  if (account)
    ensureNotLocked(attemptSubjectOf(account, context))
  const password = await runFairly(context.request.ip, () => hashWithSalt(typed, account?.verifier.salt ?? passwordSaltOf(username)))
  return authenticatePartner(platform, username, password, context)
}

/** The user whom a partner account belongs to: the linked one, or the one with the same telephone number */
export function userOfPartner(account: Readonly<LinkedAccount>): Readonly<User> | undefined {
  return users.get(account.uid) ?? usersByTelephone(account.telephone).at(0)
}

export function linkPartner(account: Readonly<LinkedAccount>, uid: number): void {
  if (account.uid === uid)
    return
  if (users.get(account.uid))
    throw new Refusal('该账号已被其他用户绑定')
  if (linkedPartnerOf(account.platform, uid))
    throw new Refusal('您已绑定其他账号')
  partners.change(account.id, { uid })
}

/** The user with this telephone number, on the partner platform or here */
export function userOfTelephone(platform: LinkedAccount['platform'], telephone: string): Readonly<User> | undefined {
  const account = partnersByTelephone(`${platform} ${telephone}`).at(0)
  return account ? userOfPartner(account) : usersByTelephone(telephone).at(0)
}

/** Returns the user of a verified telephone number. Creates the user and the partner account if they don't exist. */
export function findOrCreateUserByTelephone(platform: LinkedAccount['platform'], telephone: string): Readonly<User> {
  const account = partnersByTelephone(`${platform} ${telephone}`).at(0)
  if (account)
    return findOrCreateUserOfPartner(account)
  const user = usersByTelephone(telephone).at(0) ?? addUser({ name: `用户${telephone.slice(-4)}`, telephone })
  if (!linkedPartnerOf(platform, user.id))
    createPartnerAccount(user, 0, platform)
  return user
}

/** Returns the user of a partner account. Creates one if there is none, and links the two. */
export function findOrCreateUserOfPartner(account: Readonly<LinkedAccount>): Readonly<User> {
  const user = userOfPartner(account) ?? addUser({ name: account.name, telephone: account.telephone })
  if (!linkedPartnerOf(account.platform, user.id))
    linkPartner(account, user.id)
  return user
}
