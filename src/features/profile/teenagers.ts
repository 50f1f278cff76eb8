import { pwdVerify } from '@/api/user'
import { setTeenagers } from '@/store/preferences'

/** Only who knows the account's password switches the mode for young people off. */
export async function endTeenagerMode(password: string): Promise<void> {
  await pwdVerify(password)
  setTeenagers(false)
}
