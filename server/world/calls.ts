import type { Stored } from './collection'
import { RING_MS } from '@/wire/webrtc'
import { now } from '../clock'
import { collection } from './collection'

export interface CallMember {
  uid: number
  state: 'rings' | 'in' | 'out'
  /** The packet that invited */
  invitation?: number
  invitedAt: number
  /** The installation that is in the call */
  cid?: string
}

/** A call that is under way; one that has ended is no longer here. */
export interface Call extends Stored {
  /** Names a call of several; empty between two */
  tag: string
  host: number
  isVideo: boolean
  /** The host has closed every microphone. */
  isMuted: boolean
  /** The host too */
  members: CallMember[]
}

export const calls = collection<Call>('calls')
export const callOf = calls.index(call => call.tag)
const invited = calls.index(({ tag, host, members }) => tag ? '' : `${host} ${members.find(({ uid }) => uid !== host)?.uid}`)

/** The call with which `host` rings `uid` */
export const findCall = (host: number, uid: number) => invited(`${host} ${uid}`).at(0)

export const memberOf = ({ members }: Readonly<Call>, uid: number) => members.find(member => member.uid === uid)

export function changeMember(call: Readonly<Call>, uid: number, fields: Partial<CallMember>): Readonly<Call> {
  const members = call.members.map(member => member.uid === uid ? { ...member, ...fields } : member)
  return calls.change(call.id, { members })
}

/** Whether the one whom this packet invited can still answer */
export function rings(invitation: number): boolean {
  return calls.all().some(({ members }) => members.some(member =>
    member.invitation === invitation && member.state === 'rings' && now() - member.invitedAt < RING_MS))
}
