import { dialled } from '@/common/account/phoneNumber'
import { canCall, dial } from '@/platform/phoneCall'
import { hint_text, tell } from '../overlays'

/** Calls a number that somebody else has written. */
export function make_phone_call(text: string): void {
  const number = dialled(text)
  if (!number)
    hint_text('电话号码有误')
  else if (canCall())
    dial(number)
  else
    tell(`请用手机拨打 ${number}`, { title: '无法在此设备上拨打电话' })
}
