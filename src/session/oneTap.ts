import { loginQuick } from '@/api/login'
import { get_mobile_js } from '@/common/texts/masks'
import { confirm, hint_text, withLoadingMask } from '@/frame/overlays'
import { createStillOnPageCheck } from '@/frame/stillOnPageCheck'
import { getSimPhoneNumber, requestCarrierProof } from '@/platform/oneTap'
import { login_call_back } from './signIn'

/**
 * After confirmation, signs in with the phone number of the SIM card, which the carrier verifies instead of a password.
 */
export async function get_quick(): Promise<void> {
  const number = getSimPhoneNumber()
  if (!number)
    return hint_text('未检测到本机号码，请使用其他方式登录')
  const canContinue = createStillOnPageCheck()
  const agreed = await confirm(`${get_mobile_js(number)}\n登录即表示同意《隐私政策》和《用户协议》`, { title: '本机号码', confirmText: '一键登录' })
  if (!agreed)
    return
  try {
    await login_call_back(await withLoadingMask('登录中...', requestCarrierProof().then(loginQuick)), canContinue)
  }
  catch (error) {
    console.debug('one tap', error)
  }
}
