import type { Stored } from './collection'
import { RINGING_MS } from '@/wire/webrtc'
import { now } from '../clock'
import { defineCollection } from './collection'

export interface CallMember {
  uid: number
  state: 'rings' | 'in' | 'out'
  /** Id of the packet that invited this member */
  invitation?: number
  invitedAt: number
  /** The installation on which the member takes part */
  cid?: string
}

/** A call that is ringing or running; it's deleted when it ends. */
export interface Call extends Stored {
  /** Identifies a group call; empty for a call between two people */
  tag: string
  host: number
  isVideo: boolean
  /** Whether the host has muted everybody */
  isMuted: boolean
  /** All participants, the host included */
  members: CallMember[]
}

export const calls = defineCollection<Call>('calls')
export const callsByTag = calls.index(call => call.tag)
const invited = calls.index(({ tag, host, members }) => tag ? '' : `${host} ${members.find(({ uid }) => uid !== host)?.uid}`)

/** The call from `host` to `uid`, between two people */
export const findCall = (host: number, uid: number) => invited(`${host} ${uid}`).at(0)

export const callMemberOf = ({ members }: Readonly<Call>, uid: number) => members.find(member => member.uid === uid)

export function updateCallMember(call: Readonly<Call>, uid: number, fields: Partial<CallMember>): Readonly<Call> {
  const members = call.members.map(member => member.uid === uid ? { ...member, ...fields } : member)
  return calls.change(call.id, { members })
}

/** Whether the call that a packet invited to still rings */
export function isCallRinging(invitation: number): boolean {
  return calls.all().some(({ members }) => members.some(member =>
    member.invitation === invitation && member.state === 'rings' && now() - member.invitedAt < RINGING_MS))
}
