import { pwdVerify } from '@/api/user'
import { setTeenagers } from '@/store/preferences'

/** Turns teenager mode off, which requires the account's password. */
export async function endTeenagerMode(password: string): Promise<void> {
  await pwdVerify(password)
  setTeenagers(false)
}
