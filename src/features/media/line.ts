import type { Id } from '@/common/ids'
import { toast } from '@/frame/overlays'
import { NO_CALL, useUser } from '@/store/user'

/** The right to be heard by others: a call, a meeting or a seat in a live room has it, one at a time. */
export interface Line {
  /** The one who was called has answered. */
  connect: () => void
  /** Gives it back; more than once does no harm. */
  release: () => void
}

let held: Line | undefined

/** Takes the line, for a call with `peer` or for several. Answers nothing when something else has it: then callers find it busy. */
export function takeLine(peer: Id = NO_CALL): Line | undefined {
  const user = useUser()
  if (user.onLine)
    return undefined
  const line: Line = {
    connect() {
      if (held === line)
        user.onLine = 2
    },
    release() {
      if (held !== line)
        return
      held = undefined
      user.onLine = false
      user.callId = NO_CALL
    },
  }
  held = line
  user.callId = peer
  user.onLine = true
  return line
}

/** Whoever tries a second call or meeting reads why it doesn't begin. */
export function isLineFree(): boolean {
  const { onLine } = useUser()
  if (onLine)
    toast('您正在通话中')
  return !onLine
}
