import type { WheelActivity, WheelReply } from '@/wire/wheelDraw'

const ENDED = 2
const NOT_TO_BE_OPENED = 3

/** The record of the wheel that the user can go on with */
export function runningWheel({ status, data }: WheelReply<WheelActivity>): number | undefined {
  const allowed = ['true', '1'].includes(String(status))
  return allowed && data && data.wdStatus !== ENDED && data.expireStatus !== NOT_TO_BE_OPENED ? data.recordId : undefined
}
