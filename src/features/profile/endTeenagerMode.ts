import { pwdVerify } from '@/api/user'
import { setTeenagerMode } from '@/store/preferences'

/** Turns teenager mode off. Rejects if the account's password is wrong. */
export async function endTeenagerMode(accountPassword: string): Promise<void> {
  await pwdVerify(accountPassword)
  setTeenagerMode(false)
}
