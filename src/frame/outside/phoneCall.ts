import { toDialableNumber } from '@/common/account/phoneNumber'
import { canMakePhoneCalls, openDialler } from '@/platform/phoneCall'
import { hint_text, showAlert } from '../overlays'

/**
 * Dials a telephone number that may contain other characters. On devices that can't make calls, shows the number
 * instead.
 */
export function make_phone_call(text: string): void {
  const number = toDialableNumber(text)
  if (!number)
    hint_text('电话号码有误')
  else if (canMakePhoneCalls())
    openDialler(number)
  else
    showAlert(`请用手机拨打 ${number}`, { title: '无法在此设备上拨打电话' })
}
