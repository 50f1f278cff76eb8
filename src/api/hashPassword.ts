import { hashWithSalt } from '@/common/account/hashPassword'
import { key } from '@/common/schema'
import { ajax } from './client'

/** Hashes a typed password with the salt of the account, which is a telephone number or a partner's user name. */
export async function hashPassword(password: string, account: string): Promise<string> {
  const { data: salt } = await ajax({ reads: key, url: '/user/salt', params: { account } })
  return hashWithSalt(password, salt)
}
