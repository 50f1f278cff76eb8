import type { Stored } from './collection'
import { RINGING_MS } from '@/wire/webrtc'
import { now } from '../clock'
import { defineCollection } from './collection'

export interface StoredCallMember {
  uid: number
  state: 'rings' | 'in' | 'out'
  /** Id of the packet that invited this member to the call */
  invitation?: number
  invitedAt: number
  /** The installation of the app on which the member has answered */
  cid?: string
}

/** A call that is ringing or running; it's deleted when it ends. */
export interface Call extends Stored {
  /** Identifies a group call; empty for a call between two people */
  tag: string
  host: number
  isVideo: boolean
  /** Whether the host has muted everybody in the group call */
  isMuted: boolean
  /** All participants, the host included */
  members: StoredCallMember[]
}

export const calls = defineCollection<Call>('calls')
export const callsByTag = calls.index(call => call.tag)
const pairCallsByUsers = calls.index(({ tag, host, members }) => tag ? '' : `${host} ${members.find(({ uid }) => uid !== host)?.uid}`)

/** The call that `host` has started with `uid` alone, not in a group */
export const findPairCallFromTo = (host: number, uid: number) => pairCallsByUsers(`${host} ${uid}`).at(0)

export const findCallMember = ({ members }: Readonly<Call>, uid: number) => members.find(member => member.uid === uid)

export function updateCallMember(call: Readonly<Call>, uid: number, fields: Partial<StoredCallMember>): Readonly<Call> {
  const members = call.members.map(member => member.uid === uid ? { ...member, ...fields } : member)
  return calls.change(call.id, { members })
}

/** Returns the ids of all packets with an invitation to a call that still rings. */
export function findRingingInvitations(): Set<number> {
  const ringing = calls.all().flatMap(({ members }) => members.filter(({ state, invitedAt }) => state === 'rings' && now() - invitedAt < RINGING_MS))
  return new Set(ringing.flatMap(({ invitation }) => invitation ?? []))
}
