import type { Call } from './call'
import type { SocketPacket } from '@/wire/packet'
import { watch } from 'vue'
import { busyCall, busyCalls } from '@/api/webrtc'
import { serverNow } from '@/common/time/serverTime'
import { confirmPacketBeforeHandling } from '@/messaging/connection/packetConfirmation'
import { enqueuePacket } from '@/messaging/receiveQueue'
import { useUser } from '@/store/user'
import { ACTION, createPacketMatcher, packetDefinitionOf } from '@/wire/packets'
import { extractGroupCallTag, isMissedInvitation, parseMemberNamesById, saveMissedCallIfGroup } from './callRecords'
import { currentCall, openCallPage, setCurrentCallUntilEnded } from './currentCall'
import { GroupCall } from './groupCall'
import { PairCall } from './pairCall'

const INVITATIONS: Record<string, { kind: 'voice' | 'video', isGroupCall: boolean }> = {
  [ACTION.voiceCall]: { kind: 'voice', isGroupCall: false },
  [ACTION.videoCall]: { kind: 'video', isGroupCall: false },
  [ACTION.groupVoiceCall]: { kind: 'voice', isGroupCall: true },
  [ACTION.groupVideoCall]: { kind: 'video', isGroupCall: true },
}

/** Ids of invitations received: a packet may arrive twice. */
const receivedInvitations = new Set<string>()

function isNew({ id }: SocketPacket): boolean {
  const name = String(id ?? '')
  const isDuplicate = name !== '' && receivedInvitations.has(name)
  receivedInvitations.add(name)
  return !isDuplicate
}

/** When the latest call of each caller ended, in server time: the end of a call may arrive before its invitation. */
const endedCalls = new Map<string, number>()
const MAX_DELAY_MS = 60_000
const callerKeyOf = (packet: SocketPacket) => `${packet.sender} ${packetDefinitionOf(packet)?.later === 'missedGroupCall' || packetDefinitionOf(packet)?.name.startsWith('groupCall') ? extractGroupCallTag(packet) : ''}`
const endsCall = createPacketMatcher('callCancelled', 'callHungUp', 'groupCallCancelled', 'groupCallFinished')
/** Whether the caller has ended the call before its invitation arrived, so that it mustn't ring. */
const hasAlreadyEnded = (packet: SocketPacket) => {
  const at = endedCalls.get(callerKeyOf(packet)) ?? 0
  return at >= Number(packet.timestamp) && serverNow() - at < MAX_DELAY_MS
}

const confirmReceipt = (packet: SocketPacket) => void confirmPacketBeforeHandling(packet).catch(error => console.debug('invitation', error))

/**
 * Confirms an invitation to the server only when it no longer rings: until then, the user's other devices and a
 * restarted app must receive it.
 */
function confirmAfterRinging(packet: SocketPacket, call: Call): void {
  call.invitation = packet
  const stop = watch(() => call.state.step, (step) => {
    if (step === 'ringing')
      return
    queueMicrotask(() => stop())
    queueMicrotask(() => call.recordSaved.then(() => confirmReceipt(packet)))
  }, { immediate: true, flush: 'sync' })
}

const ignoreFailure = (answer: Promise<unknown>) => void answer.catch(error => console.debug('busy', error))

/**
 * Handles an invitation to a one-to-one call. Returns the new call, or nothing if the invitation was ignored or
 * answered with "busy".
 */
function onPairInvitation(packet: SocketPacket, kind: Call['kind'], me: number): Call | void {
  const from = Number(packet.sender)
  const call = currentCall.value
  const isPartner = call instanceof PairCall && call.peer.id === from
  // If two people call each other at the same time, only the call from the smaller user id continues.
  const isSimultaneous = isPartner && call.isUnanswered
  if (isPartner && (call.isObsoleteInvitation(packet) || (isSimultaneous && me < from)))
    return
  if (isSimultaneous)
    call.yieldToOtherCall()
  else if (isPartner)
    call.endForNewCall()
  if (useUser().onLine)
    return ignoreFailure(busyCall(from))
  const next = new PairCall(kind, false, me, from)
  setCurrentCallUntilEnded(next)
  // Both users called each other: answers at once, with video only if this user had started a video call.
  if (isSimultaneous)
    next.answer(call.isVideo)
  return next
}

function onGroupInvitation(packet: SocketPacket, kind: Call['kind'], me: { id: number, name: string }): Call | void {
  const tag = extractGroupCallTag(packet)
  const call = currentCall.value
  if (!tag || (call instanceof GroupCall && call.tag === tag))
    return
  if (useUser().onLine)
    return ignoreFailure(busyCalls(tag))
  const next = new GroupCall({ kind, isCaller: false, me, tag, host: Number(packet.sender), people: parseMemberNamesById(packet.content) })
  setCurrentCallUntilEnded(next)
  openCallPage(next)
  return next
}

/**
 * Handles the call packets of the message channel. Only an invitation can start a call; other packets are passed to the
 * current call.
 */
export async function checkCall(packet: SocketPacket): Promise<void> {
  const { user } = useUser()
  if (!user)
    return
  const invitation = INVITATIONS[packet.action]
  if (!invitation) {
    if (endsCall(packet))
      endedCalls.set(callerKeyOf(packet), Number(packet.timestamp))
    currentCall.value?.receive(packet)
    return
  }
  if (!isNew(packet) || !(Number(packet.sender) > 0))
    return
  // A one-to-one call that ended before its invitation arrived: handles it as a missed call, which the chat records.
  if (!isMissedInvitation(packet) && hasAlreadyEnded(packet) && !invitation.isGroupCall)
    return enqueuePacket({ ...packet, state: 0 })
  if (isMissedInvitation(packet) || hasAlreadyEnded(packet)) {
    await saveMissedCallIfGroup(packet)
    return confirmReceipt(packet)
  }
  const call = invitation.isGroupCall
    ? onGroupInvitation(packet, invitation.kind, user)
    : onPairInvitation(packet, invitation.kind, user.id)
  if (call)
    confirmAfterRinging(packet, call)
  else
    confirmReceipt(packet)
}
