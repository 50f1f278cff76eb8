import type { RequestContext } from '../kernel'
import type { PartnerAccount } from '../world/partners'
import type { User } from '../world/people'
import { hashWithSalt } from '@/common/account/hashPassword'
import { createLinkedPlatformAccount } from '../bank/partnerAccounts'
import { runFairly } from '../fairQueue'
import { Refusal } from '../refusal'
import { linkedPartnerOf, partners, partnersByTelephone, partnersByUsername } from '../world/partners'
import { users, usersByTelephone } from '../world/people'
import { addUser } from './accounts'
import { ensureNotLocked, ensureRightAndNotLocked } from './attempts'
import { derivePasswordSalt, isRightPasswordHash, WRONG_PASSWORD } from './passwords'
import { knownDeviceIdOrOthers } from './sessions'

const attemptSubjectOf = (account: Readonly<PartnerAccount>, context: RequestContext) => `partner ${account.id} ${knownDeviceIdOrOthers(findLinkedOrMatchingUser(account)?.id, context)}`

/**
 * Returns the partner account with this name and password, which the app has hashed; throws if one of them is wrong, or
 * after too many wrong attempts.
 */
export function authenticatePartnerByPasswordHash(platform: PartnerAccount['platform'], username: string, password: string, context: RequestContext): Readonly<PartnerAccount> {
  const account = partnersByUsername(`${platform} ${username}`).at(0)
  if (!account)
    throw new Refusal(WRONG_PASSWORD)
  ensureRightAndNotLocked(attemptSubjectOf(account, context), isRightPasswordHash(password, account.verifier), WRONG_PASSWORD)
  return account
}

/**
 * Like `authenticatePartnerByPasswordHash`, for a password that the app hasn't hashed. Hashing is slow, so this throws for a
 * locked account before.
 */
export async function authenticatePartnerByPlainPassword(platform: PartnerAccount['platform'], username: string, plainPassword: string, context: RequestContext): Promise<Readonly<PartnerAccount>> {
  const account = partnersByUsername(`${platform} ${username}`).at(0)
  if (account)
    ensureNotLocked(attemptSubjectOf(account, context))
  const password = await runFairly(context.request.ip, () => hashWithSalt(plainPassword, account?.verifier.salt ?? derivePasswordSalt(username)))
  return authenticatePartnerByPasswordHash(platform, username, password, context)
}

/** Returns the user linked to a partner account, otherwise the user with the same telephone number. */
export function findLinkedOrMatchingUser(account: Readonly<PartnerAccount>): Readonly<User> | undefined {
  return users.get(account.uid) ?? usersByTelephone(account.telephone).at(0)
}

export function linkPartner(account: Readonly<PartnerAccount>, uid: number): void {
  if (account.uid === uid)
    return
  if (users.get(account.uid))
    throw new Refusal('该账号已被其他用户绑定')
  if (linkedPartnerOf(account.platform, uid))
    throw new Refusal('您已绑定其他账号')
  partners.change(account.id, { uid })
}

/**
 * Returns the user of the partner account with this telephone number. Without such an account, returns the user who has
 * this number in our app.
 */
export function findLinkedOrMatchingUserByTelephone(platform: PartnerAccount['platform'], telephone: string): Readonly<User> | undefined {
  const account = partnersByTelephone(`${platform} ${telephone}`).at(0)
  return account ? findLinkedOrMatchingUser(account) : usersByTelephone(telephone).at(0)
}

/**
 * Returns the user of a verified telephone number. Creates the user and the linked partner account if they don't exist.
 */
export function findOrCreatePartnerUser(platform: PartnerAccount['platform'], telephone: string): Readonly<User> {
  const account = partnersByTelephone(`${platform} ${telephone}`).at(0)
  if (account)
    return findOrCreateLinkedUser(account)
  const user = usersByTelephone(telephone).at(0) ?? addUser({ name: `用户${telephone.slice(-4)}`, telephone })
  if (!linkedPartnerOf(platform, user.id))
    createLinkedPlatformAccount(user, 0, platform)
  return user
}

/** Returns the user of a partner account. Creates a user if there is none, and links the two. */
export function findOrCreateLinkedUser(account: Readonly<PartnerAccount>): Readonly<User> {
  const user = findLinkedOrMatchingUser(account) ?? addUser({ name: account.name, telephone: account.telephone })
  if (!linkedPartnerOf(account.platform, user.id))
    linkPartner(account, user.id)
  return user
}
