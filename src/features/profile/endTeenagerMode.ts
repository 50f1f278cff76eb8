import { pwdVerify } from '@/api/user'
import { setTeenagerMode } from '@/store/preferences'

/** Turns teenager mode off. Rejects if the account's password is wrong. */
export async function endTeenagerMode(password: string): Promise<void> {
  await pwdVerify(password)
  setTeenagerMode(false)
}
