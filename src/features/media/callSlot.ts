import type { Id } from '@/common/ids'
import { toast } from '@/frame/overlays'
import { NO_CALL, useUser } from '@/store/user'

/**
 * Held by whatever transmits the user's voice: a call, a meeting or a seat in a live room. Only one can hold it, so
 * that nothing said in a call is heard in a live room.
 */
export interface CallSlot {
  markAnswered: () => void
  /** Frees the slot; calling it again has no effect. */
  release: () => void
}

let currentSlot: CallSlot | undefined

/**
 * Acquires the call slot, for a call with `peer` or with several people. Returns undefined while something else holds
 * it; callers then get a busy signal.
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

/** Returns whether no call or meeting is in progress; otherwise shows a message. */
export function ensureNotInCall(): boolean {
  const { onLine } = useUser()
  if (onLine)
    toast('您正在通话中')
  return !onLine
}
