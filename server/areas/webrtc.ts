import type { SignedInRequest as Request, Routes } from '../kernel'
import type { Call, StoredCallMember } from '../world/calls'
import type { Packet } from '../world/messages'
import { siteinfo } from '@/config/siteinfo'
import { ACTION } from '@/wire/packets'
import { channel } from '../channel'
import { now } from '../clock'
import { hasDeviceInGroupCall } from '../messaging/connections'
import { nextId } from '../messaging/ids'
import { removeUndeliveredMessageCopies } from '../messaging/mailboxes'
import { canMessageUser, ensureCanMessageUser } from '../messaging/posting'
import { Refusal } from '../refusal'
import { calls, callsByTag, findCallMember, findPairCallFromTo, findRingingInvitations, updateCallMember } from '../world/calls'
import { findGroupMember, membershipsOf } from '../world/groups'
import { findBlock, users } from '../world/people'

/** The packet that reports each event of a call between two users. `GROUP_CALL_ACTIONS` has those for group calls. */
const CALL_ACTIONS = {
  accept: ACTION.callAccepted,
  reject: ACTION.callRefused,
  busy: ACTION.callBusy,
  hangup: ACTION.callHungUp,
  cancel: ACTION.callCancelled,
  ice: ACTION.callIce,
  offer: ACTION.callOffer,
  answer: ACTION.callAnswer,
  acceptedElsewhere: ACTION.callAcceptedElsewhere,
  refusedElsewhere: ACTION.callRefusedElsewhere,
}
const GROUP_CALL_ACTIONS = {
  accept: ACTION.groupCallAccepted,
  reject: ACTION.groupCallRefused,
  busy: ACTION.groupCallBusy,
  microphone: ACTION.groupCallMicrophone,
  camera: ACTION.groupCallCamera,
  added: ACTION.groupCallAdded,
  quit: ACTION.groupCallLeft,
  cancel: ACTION.groupCallCancelled,
  offer: ACTION.groupCallOffer,
  answer: ACTION.groupCallAnswer,
  ice: ACTION.groupCallIce,
  timeout: ACTION.groupCallSilent,
  finish: ACTION.groupCallFinished,
  mute: ACTION.groupCallMuted,
  unmute: ACTION.groupCallUnmuted,
  recall: ACTION.groupCallAgain,
  acceptedElsewhere: ACTION.groupCallAcceptedElsewhere,
  refusedElsewhere: ACTION.groupCallRefusedElsewhere,
}

const CALL_OVER = '通话已结束'
/** Calls whose invitations are all more than a day old are deleted, in case nobody has ended them. */
const MAX_CALL_MS = 24 * 3600_000

function sendPacket(from: number, to: number, action: string, more: Partial<Packet> = {}): void {
  channel.deliver(to, { action, sender: String(from), receiver: String(to), timestamp: now(), ...more })
}

/** Sends a packet to the user's other devices. */
function sendToOwnDevices({ actor, session }: Request, sender: number, action: string, more: Partial<Packet> = {}): void {
  channel.deliver(actor.id, { action, sender: String(sender), receiver: String(actor.id), timestamp: now(), ...more }, session)
}

const invitationActionOf = ({ tag, isVideo }: Readonly<Call>) => tag ? isVideo ? ACTION.groupVideoCall : ACTION.groupVoiceCall : isVideo ? ACTION.videoCall : ACTION.voiceCall

function ring(call: Readonly<Call>, from: number, uid: number, more: Partial<Packet> = {}): void {
  const invitation = nextId()
  updateCallMember(call, uid, { state: 'rings', invitation, invitedAt: now() })
  sendPacket(from, uid, invitationActionOf(call), { id: invitation, ...more })
}

/**
 * Deletes an answered or declined invitation from the mailboxes of the user's other devices, so that none of them
 * displays a missed call.
 */
function removeInvitation(call: Readonly<Call>, uid: number): void {
  const { invitation } = findCallMember(call, uid) ?? {}
  if (invitation)
    removeUndeliveredMessageCopies(invitation)
}

/** Throws when the user has answered the call on another device: a late request from this one must not end the call. */
function ensureNotAnsweredElsewhere(call: Readonly<Call>, { actor, session }: Request): void {
  const { state, cid } = findCallMember(call, actor.id)!
  if (state === 'in' && cid !== session.cid)
    throw new Refusal('已经在其他设备接听')
}

function joinCall(call: Readonly<Call>, request: Request): Readonly<Call> {
  const { actor, session } = request
  ensureNotAnsweredElsewhere(call, request)
  removeInvitation(call, actor.id)
  return updateCallMember(call, actor.id, { state: 'in', cid: session.cid })
}

function createCall(call: Omit<Call, 'id' | 'isMuted' | 'members'>, uids: number[]): Readonly<Call> {
  const invitedAt = now()
  calls.all().filter(({ members }) => members.every(member => invitedAt - member.invitedAt > MAX_CALL_MS)).forEach(({ id }) => calls.remove(id))
  const members = [call.host, ...uids].map((uid): StoredCallMember => ({ uid, state: uid === call.host ? 'in' : 'rings', invitedAt }))
  return calls.add({ ...call, isMuted: false, members })
}

function pairCallRoutes(route: Routes): void {
  const findCallsWith = ({ actor }: Request, uid: number) =>
    [findPairCallFromTo(actor.id, uid), findPairCallFromTo(uid, actor.id)].filter(call => call !== undefined)
  /**
   * Returns the answered call between the user and `uid`; two if both have called. Throws when there is none: a late
   * request that means an earlier call must not end or disturb one that rings now.
   */
  const getAnsweredCallsWith = (request: Request, uid: number): Readonly<Call>[] => {
    const answered = findCallsWith(request, uid).filter(({ members }) => members.every(({ state }) => state === 'in'))
    if (!answered.length)
      throw new Refusal(CALL_OVER)
    return answered
  }
  const getCallFrom = ({ actor, fields }: Request): Readonly<Call> => {
    const call = findPairCallFromTo(fields.number('targetId'), actor.id)
    if (!call)
      throw new Refusal(CALL_OVER)
    return call
  }

  for (const kind of ['voice', 'video'] as const) {
    route.once.post(`/webrtc/${kind}`, ({ actor, fields }) => {
      const uid = fields.number('targetId')
      ensureCanMessageUser(actor.id, uid)
      // A call that the user started earlier to the same person is replaced: after a restart, the app no longer knows
      // it and never ends it.
      const earlier = findPairCallFromTo(actor.id, uid)
      if (earlier)
        calls.remove(earlier.id)
      ring(createCall({ tag: '', host: actor.id, isVideo: kind === 'video' }, [uid]), actor.id, uid)
    })
  }

  route.post('/webrtc/accept', (request) => {
    const { actor } = request
    const call = joinCall(getCallFrom(request), request)
    sendPacket(actor.id, call.host, CALL_ACTIONS.accept)
    sendToOwnDevices(request, call.host, CALL_ACTIONS.acceptedElsewhere)
  })
  for (const answer of ['reject', 'busy'] as const) {
    route.post(`/webrtc/${answer}`, (request) => {
      const call = getCallFrom(request)
      ensureNotAnsweredElsewhere(call, request)
      removeInvitation(call, request.actor.id)
      calls.remove(call.id)
      sendPacket(request.actor.id, call.host, CALL_ACTIONS[answer])
      sendToOwnDevices(request, call.host, CALL_ACTIONS.refusedElsewhere)
    })
  }
  route.post('/webrtc/cancel', ({ actor, fields }) => {
    const uid = fields.number('targetId')
    const call = findPairCallFromTo(actor.id, uid)
    if (!call)
      return
    calls.remove(call.id)
    sendPacket(actor.id, uid, CALL_ACTIONS.cancel)
  })
  route.post('/webrtc/hangup', (request) => {
    const uid = request.fields.number('targetId')
    getAnsweredCallsWith(request, uid).forEach(({ id }) => calls.remove(id))
    const ringing = findRingingInvitations()
    const isCallingAgain = findCallsWith(request, uid).some(({ members }) => members.some(({ invitation }) => invitation && ringing.has(invitation)))
    // If one of them is calling again already, the packet would end that call.
    if (!isCallingAgain)
      sendPacket(request.actor.id, uid, CALL_ACTIONS.hangup)
  })
  for (const signal of ['offer', 'answer', 'ice'] as const) {
    route.post(`/webrtc/transmit/${signal}`, (request) => {
      const uid = request.fields.number('uid')
      getAnsweredCallsWith(request, uid)
      sendPacket(request.actor.id, uid, CALL_ACTIONS[signal], { content: request.fields.text('content') })
    })
  }
}

function groupCallRoutes(route: Routes): void {
  /**
   * Returns the group call that the request names; throws unless the user was invited and is in one of the `states`.
   */
  const getGroupCall = ({ actor, fields }: Request, ...states: StoredCallMember['state'][]): Readonly<Call> => {
    const call = callsByTag(fields.text('tag')).at(0)
    const member = call?.tag && findCallMember(call, actor.id)
    if (!member || (states.length && !states.includes(member.state)))
      throw new Refusal(CALL_OVER)
    return call!
  }
  const getHostedCall = (request: Request): Readonly<Call> => {
    const call = getGroupCall(request)
    if (call.host !== request.actor.id)
      throw new Refusal('只有发起人可以操作')
    return call
  }
  /** Notifies everybody who is in the group call or is still invited, except `from`. */
  const notifyMembers = (call: Readonly<Call>, from: number, action: string, more: Partial<Packet> = {}) => {
    for (const { uid, state } of call.members) {
      if (uid !== from && state !== 'out')
        sendPacket(from, uid, action, { extra: call.tag, ...more })
    }
  }
  const namesOf = (uids: number[]) => JSON.stringify(Object.fromEntries(uids.map(uid => [uid, users.get(uid)?.name ?? ''])))
  const invite = (call: Readonly<Call>, from: number, uid: number) =>
    ring(call, from, uid, { extra: call.tag, content: namesOf(call.members.map(member => member.uid)) })

  /**
   * Whether the user is in the group call. The stored state isn't enough, because it's outdated after the app has
   * crashed: a device must be reporting the call, too.
   */
  const isParticipating = (call: Readonly<Call>, uid: number) => findCallMember(call, uid)?.state === 'in' && hasDeviceInGroupCall(uid, call.tag)

  /** Whether `actor` may invite the user `uid`: a friend, or a member of the same group, who hasn't blocked `actor`. */
  const mayInvite = (actor: number, uid: number) => !findBlock(uid, actor) && (canMessageUser(actor, uid)
    || (!!users.get(uid) && uid !== actor && membershipsOf(actor).some(({ groupId }) => findGroupMember(groupId, uid))))
  /** Returns those of the named users whom the user may invite; throws when there are none. */
  const getInvitees = ({ actor, fields }: Request, name: string) => {
    const uids = fields.idsInKeys(name).filter(uid => mayInvite(actor.id, uid))
    if (!uids.length)
      throw new Refusal('没有可以邀请的成员')
    return uids
  }

  /**
   * Removes a participant from a group call. When the last one has left, the call is deleted and stops ringing for
   * those who haven't answered.
   */
  const leaveGroupCall = (call: Readonly<Call>, uid: number, action: string) => {
    updateCallMember(call, uid, { state: 'out' })
    // "Mute all" ends when the host leaves, because nobody else could end it.
    const remainingCall = calls.change(call.id, { isMuted: call.isMuted && uid !== call.host })
    notifyMembers(remainingCall, uid, action)
    if (remainingCall.members.some(({ state }) => state === 'in'))
      return
    notifyMembers(remainingCall, remainingCall.host, GROUP_CALL_ACTIONS.cancel)
    calls.remove(remainingCall.id)
  }

  for (const kind of ['voice', 'video'] as const) {
    route.once.post(`/webrtc/group/${kind}`, (request) => {
      const { actor, fields } = request
      const tag = fields.line('tag')
      if (!tag || callsByTag(tag).length)
        throw new Refusal(CALL_OVER)
      const uids = getInvitees(request, 'member')
      if (uids.length >= siteinfo.rtcGroupMemberLimit)
        throw new Refusal('人数已达上限')
      const call = createCall({ tag, host: actor.id, isVideo: kind === 'video' }, uids)
      uids.forEach(uid => invite(call, actor.id, uid))
    })
  }

  route.post('/webrtc/group/accept', (request) => {
    const { actor } = request
    const call = joinCall(getGroupCall(request, 'rings', 'in'), request)
    notifyMembers(call, actor.id, GROUP_CALL_ACTIONS.accept)
    sendToOwnDevices(request, call.host, GROUP_CALL_ACTIONS.acceptedElsewhere, { extra: call.tag })
    if (call.isMuted && actor.id !== call.host)
      sendPacket(call.host, actor.id, GROUP_CALL_ACTIONS.mute, { extra: call.tag })
  })
  for (const answer of ['reject', 'busy', 'timeout'] as const) {
    route.post(`/webrtc/group/${answer}`, (request) => {
      const call = getGroupCall(request, 'rings', 'in')
      ensureNotAnsweredElsewhere(call, request)
      leaveGroupCall(call, request.actor.id, GROUP_CALL_ACTIONS[answer])
      // After a timeout, the user's other devices stop ringing by themselves, too, so they needn't be notified.
      if (answer === 'timeout')
        return
      removeInvitation(call, request.actor.id)
      sendToOwnDevices(request, call.host, GROUP_CALL_ACTIONS.refusedElsewhere, { extra: call.tag })
    })
  }
  route.post('/webrtc/group/quit', (request) => {
    leaveGroupCall(getGroupCall(request, 'in'), request.actor.id, GROUP_CALL_ACTIONS.quit)
  })
  for (const end of ['cancel', 'finish'] as const) {
    route.post(`/webrtc/group/${end}`, (request) => {
      const call = getHostedCall(request)
      notifyMembers(call, call.host, GROUP_CALL_ACTIONS[end])
      calls.remove(call.id)
    })
  }

  route.post('/webrtc/group/add', (request) => {
    const call = getGroupCall(request, 'in')
    const { actor } = request
    const added = getInvitees(request, 'newMember').filter(uid => !isParticipating(call, uid))
    const otherMembers = call.members.filter(({ uid }) => !added.includes(uid))
    if (otherMembers.length + added.length > siteinfo.rtcGroupMemberLimit)
      throw new Refusal('人数已达上限')
    notifyMembers(call, actor.id, GROUP_CALL_ACTIONS.added, { content: namesOf(added) })
    const members = [...otherMembers, ...added.map((uid): StoredCallMember => ({ uid, state: 'rings', invitedAt: now() }))]
    const updatedCall = calls.change(call.id, { members })
    added.forEach(uid => invite(updatedCall, actor.id, uid))
  })
  route.post('/webrtc/group/recall', (request) => {
    const call = getGroupCall(request, 'in')
    const uid = request.fields.number('uid')
    // The server hasn't noticed yet that the device has lost its connection, so an invitation wouldn't arrive.
    if (isParticipating(call, uid))
      throw new Refusal('对方网络不佳，请稍后再试')
    if (!findCallMember(call, uid) || findBlock(uid, request.actor.id))
      throw new Refusal('对方不在通话中')
    notifyMembers(call, request.actor.id, GROUP_CALL_ACTIONS.recall, { content: String(uid) })
    invite(call, request.actor.id, uid)
  })

  for (const signal of ['offer', 'answer', 'ice'] as const) {
    route.post(`/webrtc/group/transmit/${signal}`, (request) => {
      const { actor, fields } = request
      const call = getGroupCall(request, 'in')
      const uid = fields.number('uid')
      if (findCallMember(call, uid)?.state !== 'in')
        throw new Refusal(CALL_OVER)
      const content = fields.text(signal === 'ice' ? 'content' : 'description')
      const flags = { tag: call.tag, audio: fields.number('audio', 1), video: fields.number('video', 0) }
      sendPacket(actor.id, uid, GROUP_CALL_ACTIONS[signal], { content, extra: signal === 'offer' ? JSON.stringify(flags) : call.tag })
    })
  }

  for (const device of ['camera', 'microphone'] as const) {
    route.post(`/webrtc/group/${device}/switch`, (request) => {
      notifyMembers(getGroupCall(request, 'in'), request.actor.id, GROUP_CALL_ACTIONS[device], { content: String(request.fields.text('value') === 'true') })
    })
  }
  for (const [path, isMuted] of [['disable', true], ['resume', false]] as const) {
    route.post(`/webrtc/group/microphone/${path}`, (request) => {
      const call = calls.change(getHostedCall(request).id, { isMuted })
      notifyMembers(call, call.host, isMuted ? GROUP_CALL_ACTIONS.mute : GROUP_CALL_ACTIONS.unmute)
    })
  }
}

/**
 * Starts, answers and ends audio and video calls, and forwards the signals that connect the devices. Only participants
 * of the same call receive them.
 */
export function audioAndVideoCallRoutes(route: Routes) {
  pairCallRoutes(route)
  groupCallRoutes(route)
}
