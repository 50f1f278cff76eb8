import type { Id } from '@/common/ids'

/** Everybody in a group call: the name of each user id */
export type CallMemberMap = Record<string, string>

/** What the kinds of group calls are called when people are added: a voice or a video call */
export type CallCode = '10' | '11'

/** So long a call rings: a little longer than the caller's patience, for a cancellation that gets lost. */
export const RING_MS = 65_000

export interface Description {
  tag: string
  /** The member that it is for */
  uid: Id
  /** SDP text */
  description: string
  video: 0 | 1
  audio: 0 | 1
}
