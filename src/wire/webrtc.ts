import type { Id } from '@/common/ids'

/** The names of all members of a group call, by user id */
export type CallMemberMap = Record<string, string>

/** The codes for a group voice call and a group video call when members are added */
export type CallCode = '10' | '11'

/** How long a call rings: slightly longer than the caller waits, in case the cancellation gets lost */
export const RINGING_MS = 65_000

export interface SessionDescription {
  tag: string
  /** The receiving member */
  uid: Id
  /** SDP text */
  description: string
  video: 0 | 1
  audio: 0 | 1
}
