import { hashWithSalt } from '@/common/account/hashPassword'
import { key } from '@/common/schema'
import { ajax } from './client'

/**
 * Fetches the account's salt from the server and hashes a typed password with it. `account` is what the user signs in
 * with: a telephone number or a user name.
 */
export async function hashWithServerSalt(password: string, account: string): Promise<string> {
  const { data: salt } = await ajax({ reads: key, url: '/user/salt', params: { account } })
  return hashWithSalt(password, salt)
}
