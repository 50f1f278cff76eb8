import type { AccountEntry } from '@/store/cache'
import { switchAccount as askServer } from '@/api/login'
import { get_encryption } from '@/common/account/encryption'
import { hint_text, whileLoading } from '@/frame/overlays'
import { forgetAccount } from '@/store/token'
import { login_call_back } from './signIn'

const CLASSES = ['0123456789', 'ABCDEFGHIJKLMNOPQRSTUVWXYZ', 'abcdefghijklmnopqrstuvwxyz']
const AROUND = 6

const random = (below: number) => crypto.getRandomValues(new Uint32Array(1))[0] % below

function randomText(): string {
  return Array.from({ length: AROUND }, () => {
    const signs = CLASSES[random(CLASSES.length)]
    return signs[random(signs.length)]
  }).join('')
}

/** How a token travels: between random signs, reversed and encrypted */
function wrapped(token: string): string {
  return get_encryption([...randomText() + token + randomText()].reverse().join(''))
}

/** Changes over to a remembered account; one whose sign-in has ended on the server is forgotten. */
export async function switchTo({ token, ...account }: AccountEntry): Promise<void> {
  const { data } = await whileLoading('切换账号中...', askServer(wrapped(token)))
  if (data.flag)
    return login_call_back({ code: 200, message: '', token, data: account as typeof account & AccountEntry })
  hint_text('当前用户登录已过期')
  forgetAccount(account.id)
}
