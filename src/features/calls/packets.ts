import type { Call } from './call'
import type { SocketPacket } from '@/wire/packet'
import { busyCall, busyCalls } from '@/api/webrtc'
import { useUser } from '@/store/user'
import { ACTION } from '@/wire/packets'
import { GroupCall } from './group'
import { PairCall } from './pair'
import { openCallPage, present, takeLine } from './present'
import { isMissed, keepMissed, readNames, tagOf } from './records'

const INVITATIONS: Record<string, { kind: 'voice' | 'video', ofSeveral: boolean }> = {
  [ACTION.voiceCall]: { kind: 'voice', ofSeveral: false },
  [ACTION.videoCall]: { kind: 'video', ofSeveral: false },
  [ACTION.groupVoiceCall]: { kind: 'voice', ofSeveral: true },
  [ACTION.groupVideoCall]: { kind: 'video', ofSeveral: true },
}

/** Invitations that have been heard: a packet may come twice. */
const heard = new Set<string>()

function isNew({ id }: SocketPacket): boolean {
  const name = String(id ?? '')
  const known = name !== '' && heard.has(name)
  heard.add(name)
  return !known
}

const refuse = (answer: Promise<unknown>) => void answer.catch(error => console.debug('busy', error))

function invitedByOne(packet: SocketPacket, kind: Call['kind'], me: number): void {
  const from = Number(packet.sender)
  const call = present.value
  const isPartner = call instanceof PairCall && call.peer.id === from
  // Both call each other: one call is enough, and the one with the smaller id places it.
  const areMeeting = isPartner && call.awaitsOther
  if (isPartner && (call.crossesInvitation || (areMeeting && me < from)))
    return
  if (areMeeting)
    call.giveWay()
  else if (isPartner)
    call.replace()
  if (useUser().onLine)
    return refuse(busyCall(from))
  const next = new PairCall(kind, false, me, from)
  takeLine(next)
  if (areMeeting)
    next.answer()
}

function invitedToSeveral(packet: SocketPacket, kind: Call['kind'], me: { id: number, name: string }): void {
  const tag = tagOf(packet)
  const call = present.value
  if (!tag || (call instanceof GroupCall && call.tag === tag))
    return
  if (useUser().onLine)
    return refuse(busyCalls(tag))
  const next = new GroupCall({ kind, isCaller: false, me, tag, host: Number(packet.sender), people: readNames(packet.content) })
  takeLine(next)
  openCallPage(next)
}

/** Takes the packets of calls. Only an invitation can begin something; all others must belong to the call that is under way. */
export function checkCall(packet: SocketPacket): void {
  const { user } = useUser()
  if (!user)
    return
  const invitation = INVITATIONS[packet.action]
  if (!invitation) {
    present.value?.hear(packet)
    return
  }
  if (!isNew(packet) || !(Number(packet.sender) > 0))
    return
  if (isMissed(packet))
    keepMissed(packet)
  else if (invitation.ofSeveral)
    invitedToSeveral(packet, invitation.kind, user)
  else
    invitedByOne(packet, invitation.kind, user.id)
}
