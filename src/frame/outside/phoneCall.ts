import { toDialableNumber } from '@/common/account/phoneNumber'
import { canCall, dial } from '@/platform/phoneCall'
import { hint_text, showAlert } from '../overlays'

/** Dials a telephone number from a message or profile. */
export function make_phone_call(text: string): void {
  const number = toDialableNumber(text)
  if (!number)
    hint_text('电话号码有误')
  else if (canCall())
    dial(number)
  else
    showAlert(`请用手机拨打 ${number}`, { title: '无法在此设备上拨打电话' })
}
