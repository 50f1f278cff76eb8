import { getPerCheck } from '@/api/wheelDraw'
import { fromHere } from '@/frame/fromHere'
import { jump_url } from '@/frame/navigation'
import { ACTIVITY, WHEEL } from '@/wire/wheel'

/** Opens the user's wheel where it can be played, else the page that says how it stands. */
export async function openWheel(): Promise<void> {
  const isHere = fromHere()
  const reply = await getPerCheck(true).then(({ data }) => data, () => undefined)
  if (!await isHere())
    return
  const { status, data } = reply ?? {}
  if (status && data && data.wdStatus !== WHEEL.ended && data.expireStatus !== ACTIVITY.closed)
    jump_url('/pages/turntable/cash_table', { recordId: data.recordId })
  else
    jump_url('/pages/turntable/index')
}
