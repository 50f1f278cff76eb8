import type { User } from '../world/people'
import { randomBytes } from 'node:crypto'
import { countrycode } from '@/common/account/countrycode'
import { now } from '../clock'
import { Refusal } from '../refusal'
import { users, usersByName, usersByTelephone } from '../world/people'

const TELEPHONE = /^\+\d{6,18}$/

/**
 * Finds a user by what was typed on the sign-in page: a telephone number, or a user name that only one user has. The
 * app puts the area code in front of both.
 */
export function findByTelephoneOrName(account: string): Readonly<User> | undefined {
  // Without an area code, the text is the name of a partner account and not of a user.
  if (!account.startsWith('+'))
    return undefined
  const areaCode = countrycode.find(({ value }) => account.startsWith(value))?.value ?? '+'
  const usersWithName = usersByName(account.slice(areaCode.length))
  return usersByTelephone(account).at(0) ?? (usersWithName.length === 1 ? usersWithName[0] : undefined)
}

/**
 * Returns the telephone number of a typed account, because users may type their name when they request a verification
 * code. Returns the text itself if there is no such user.
 */
export const replaceNameWithTelephone = (account: string) => findByTelephoneOrName(account)?.telephone ?? account

export function ensureValidTelephone(telephone: string): void {
  if (!TELEPHONE.test(telephone))
    throw new Refusal('手机号不正确')
}

export function ensureTelephoneCanRegister(telephone: string): void {
  ensureValidTelephone(telephone)
  if (usersByTelephone(telephone).length)
    throw new Refusal('该手机号已注册')
}

export function addUser(fields: Partial<User> & Pick<User, 'name' | 'telephone'>): Readonly<User> {
  return users.add({
    email: '',
    motto: '',
    userKey: randomBytes(9).toString('base64url'),
    verify: 0,
    phoneAdd: 0,
    groupAdd: 0,
    isVip: false,
    theme: '',
    imGrade: 0,
    gyDonateAmount: 0,
    userBoundType: '',
    createtime: now(),
    ...fields,
  })
}
