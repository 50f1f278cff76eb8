import { getPerCheck } from '@/api/wheelDraw'
import { jump_url } from '@/frame/navigation'
import { createStillOnPageCheck } from '@/frame/stillOnPageCheck'
import { PLAYER_STATE, WHEEL_STATE } from '@/wire/wheel'

/** Opens the prize wheel if the user can play, otherwise the page that explains why not. */
export async function openPrizeWheel(): Promise<void> {
  const canContinue = createStillOnPageCheck()
  const reply = await getPerCheck(true).then(({ data }) => data, () => undefined)
  if (!await canContinue())
    return
  const { status, data } = reply ?? {}
  if (status && data && data.wdStatus !== WHEEL_STATE.ended && data.expireStatus !== PLAYER_STATE.closed)
    jump_url('/pages/turntable/cash_table', { recordId: data.recordId })
  else
    jump_url('/pages/turntable/index')
}
