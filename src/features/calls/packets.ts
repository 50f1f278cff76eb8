import type { Call } from './call'
import type { SocketPacket } from '@/wire/packet'
import { watch } from 'vue'
import { busyCall, busyCalls } from '@/api/webrtc'
import { serverNow } from '@/common/time/serverTime'
import { takeIn } from '@/messaging/intake'
import { acknowledge } from '@/messaging/line/acknowledge'
import { useUser } from '@/store/user'
import { ACTION, kindOf, packetIs } from '@/wire/packets'
import { GroupCall } from './group'
import { PairCall } from './pair'
import { begin, openCallPage, present } from './present'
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

/** Calls whose end came before their invitation, by who placed them; in the server's time */
const ended = new Map<string, number>()
const LATE_MS = 60_000
const callerOf = (packet: SocketPacket) => `${packet.sender} ${kindOf(packet)?.later === 'missedGroupCall' || kindOf(packet)?.name.startsWith('groupCall') ? tagOf(packet) : ''}`
const ENDINGS = packetIs('callCancelled', 'callHungUp', 'groupCallCancelled', 'groupCallFinished')
/** Nothing rings any more when the last word of the one who placed it is the end. */
const isOver = (packet: SocketPacket) => {
  const at = ended.get(callerOf(packet)) ?? 0
  return at >= Number(packet.timestamp) && serverNow() - at < LATE_MS
}

const confirm = (packet: SocketPacket) => void acknowledge(packet).catch(error => console.debug('invitation', error))

/** The server keeps an invitation for as long as it rings. */
function confirmAfter(packet: SocketPacket, call: Call): void {
  call.invitation = packet
  const stop = watch(() => call.state.step, (step) => {
    if (step === 'ringing')
      return
    queueMicrotask(() => stop())
    queueMicrotask(() => call.isKept.then(() => confirm(packet)))
  }, { immediate: true, flush: 'sync' })
}

const refuse = (answer: Promise<unknown>) => void answer.catch(error => console.debug('busy', error))

/** Answers the call that rings now, if any. */
function invitedByOne(packet: SocketPacket, kind: Call['kind'], me: number): Call | void {
  const from = Number(packet.sender)
  const call = present.value
  const isPartner = call instanceof PairCall && call.peer.id === from
  // Both call each other: one call is enough, and the one with the smaller id places it.
  const areMeeting = isPartner && call.awaitsOther
  if (isPartner && (call.isCrossedBy(packet) || (areMeeting && me < from)))
    return
  if (areMeeting)
    call.giveWay()
  else if (isPartner)
    call.replace()
  if (useUser().onLine)
    return refuse(busyCall(from))
  const next = new PairCall(kind, false, me, from)
  begin(next)
  // The camera opens only for who has asked for it.
  if (areMeeting)
    next.answer(call.isVideo)
  return next
}

function invitedToSeveral(packet: SocketPacket, kind: Call['kind'], me: { id: number, name: string }): Call | void {
  const tag = tagOf(packet)
  const call = present.value
  if (!tag || (call instanceof GroupCall && call.tag === tag))
    return
  if (useUser().onLine)
    return refuse(busyCalls(tag))
  const next = new GroupCall({ kind, isCaller: false, me, tag, host: Number(packet.sender), people: readNames(packet.content) })
  begin(next)
  openCallPage(next)
  return next
}

/** Takes the packets of calls. Only an invitation can begin something; all others must belong to the call that is under way. */
export async function checkCall(packet: SocketPacket): Promise<void> {
  const { user } = useUser()
  if (!user)
    return
  const invitation = INVITATIONS[packet.action]
  if (!invitation) {
    if (ENDINGS(packet))
      ended.set(callerOf(packet), Number(packet.timestamp))
    present.value?.hear(packet)
    return
  }
  if (!isNew(packet) || !(Number(packet.sender) > 0))
    return
  // Of one person's call the chat tells.
  if (!isMissed(packet) && isOver(packet) && !invitation.ofSeveral)
    return takeIn({ ...packet, state: 0 })
  if (isMissed(packet) || isOver(packet)) {
    await keepMissed(packet)
    return confirm(packet)
  }
  const call = invitation.ofSeveral
    ? invitedToSeveral(packet, invitation.kind, user)
    : invitedByOne(packet, invitation.kind, user.id)
  if (call)
    confirmAfter(packet, call)
  else
    confirm(packet)
}
