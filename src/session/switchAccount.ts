import type { AccountEntry } from '@/store/cache'
import { switchAccount as askServer } from '@/api/login'
import { get_encryption } from '@/common/account/encryption'
import { hint_text, withLoadingMask } from '@/frame/overlays'
import { createStillOnPageCheck } from '@/frame/stillOnPageCheck'
import { removeSavedAccount } from '@/store/token'
import { login_call_back } from './signIn'

const CHARACTER_SETS = ['0123456789', 'ABCDEFGHIJKLMNOPQRSTUVWXYZ', 'abcdefghijklmnopqrstuvwxyz']
const PADDING_LENGTH = 6

const random = (below: number) => crypto.getRandomValues(new Uint32Array(1))[0] % below

function randomText(): string {
  return Array.from({ length: PADDING_LENGTH }, () => {
    const characters = CHARACTER_SETS[random(CHARACTER_SETS.length)]
    return characters[random(characters.length)]
  }).join('')
}

/**
 * Encodes a saved account's token as the server expects it for switching accounts: padded with random characters,
 * reversed and encrypted.
 */
function encodeToken(token: string): string {
  return get_encryption([...randomText() + token + randomText()].reverse().join(''))
}

/**
 * Switches to a saved account. If its sign-in has expired, tells the user and removes the account from the saved ones.
 */
export async function switchToSavedAccount({ token, ...account }: AccountEntry): Promise<void> {
  const canContinue = createStillOnPageCheck()
  const { data } = await withLoadingMask('切换账号中...', askServer(encodeToken(token)))
  if (data.flag)
    return login_call_back({ code: 200, message: '', token, data: account as typeof account & AccountEntry }, canContinue)
  if (!await canContinue())
    return
  hint_text('当前用户登录已过期')
  removeSavedAccount(account.id)
}
