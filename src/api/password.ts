import { transformPassword } from '@/common/account/password'
import { ajax } from './client'

/** What goes out in place of a typed password. It belongs to one account, a telephone or a name elsewhere. */
export async function transformOf(password: string, account: string): Promise<string> {
  const { data: salt } = await ajax<string>({ url: '/user/salt', params: { account } })
  return transformPassword(password, salt)
}
