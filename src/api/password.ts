import { transformPassword } from '@/common/account/password'
import { key } from '@/common/read'
import { ajax } from './client'

/** What goes out in place of a typed password. It belongs to one account, a telephone or a name elsewhere. */
export async function transformOf(password: string, account: string): Promise<string> {
  const { data: salt } = await ajax({ reads: key, url: '/user/salt', params: { account } })
  return transformPassword(password, salt)
}
