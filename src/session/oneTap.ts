import { loginQuick } from '@/api/login'
import { get_mobile_js } from '@/common/texts/masks'
import { confirm, hint_text, whileLoading } from '@/frame/overlays'
import { ownNumber, proveNumber } from '@/platform/oneTap'
import { login_call_back } from './signIn'

/** Signs in with the number of the phone's own card, for which the carrier answers. */
export async function get_quick(): Promise<void> {
  const number = ownNumber()
  if (!number)
    return hint_text('未检测到本机号码，请使用其他方式登录')
  const agreed = await confirm(`${get_mobile_js(number)}\n登录即表示同意《隐私政策》和《用户协议》`, { title: '本机号码', confirmText: '一键登录' })
  if (!agreed)
    return
  try {
    await login_call_back(await whileLoading('登录中...', proveNumber().then(loginQuick)))
  }
  catch (error) {
    console.debug('one tap', error)
  }
}
