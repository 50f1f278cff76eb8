import type { Id } from '@/common/ids'
import { toast } from '@/frame/overlays'
import { NO_CALL, useUser } from '@/store/user'

/**
 * The right to transmit the user's voice. Only one call, meeting, live broadcast or live seat can hold it at a time, so
 * that nothing said in a call is heard in a live room.
 */
export interface CallSlot {
  markAnswered: () => void
  /** Lets another call, meeting, live broadcast or live seat begin. A second `release` has no effect. */
  release: () => void
}

let currentSlot: CallSlot | undefined

/**
 * Reserves the device for a call with `peer`; without `peer`, for a group call, a meeting, a live broadcast or a live
 * seat. Returns undefined while something else holds the slot.
 */
export function acquireCallSlot(peer: Id = NO_CALL): CallSlot | undefined {
  const user = useUser()
  if (user.onLine)
    return undefined
  const slot: CallSlot = {
    markAnswered() {
      if (currentSlot === slot)
        user.onLine = 2
    },
    release() {
      if (currentSlot !== slot)
        return
      currentSlot = undefined
      user.onLine = false
      user.callId = NO_CALL
    },
  }
  currentSlot = slot
  user.callId = peer
  user.onLine = true
  return slot
}

/**
 * Returns whether the device is free for a call. Shows a message during another call, a meeting, a live broadcast or a
 * live seat.
 */
export function ensureNotInCall(): boolean {
  const { onLine } = useUser()
  if (onLine)
    toast('您正在通话中')
  return !onLine
}
