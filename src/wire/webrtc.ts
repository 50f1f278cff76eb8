import type { Id } from '@/common/ids'

/** The names of the members of a group call or meeting, by user id */
export type CallMemberMap = Record<string, string>

/** Whether a group call is a voice call ("10") or a video call ("11") */
export type CallCode = '10' | '11'

/**
 * How long a call rings if it is neither answered nor cancelled. The caller's app cancels it slightly earlier, but the
 * packet about that may get lost.
 */
export const RINGING_MS = 65_000

export interface SessionDescription {
  tag: string
  /** The member of the group call who receives the description */
  uid: Id
  /** The WebRTC session description as SDP text */
  description: string
  video: 0 | 1
  audio: 0 | 1
}
