import type { Call as Request, Routes } from '../kernel'
import type { Call, CallMember } from '../world/calls'
import type { Packet } from '../world/messages'
import { readJson } from '@/common/json'
import { siteinfo } from '@/config/siteinfo'
import { ACTION } from '@/wire/packets'
import { channel } from '../channel'
import { now } from '../clock'
import { nextId } from '../messaging/ids'
import { isInCall } from '../messaging/lines'
import { mayWriteTo } from '../messaging/posting'
import { withdraw } from '../messaging/queues'
import { Refusal } from '../refusal'
import { callOf, calls, changeMember, findCall, memberOf } from '../world/calls'
import { findMember, membershipsOf } from '../world/groups'
import { findBlock, users } from '../world/people'

/** The signals of a call between two, and those of a call of several */
const PAIR = {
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
const GROUP = {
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

const OVER = '通话已结束'
/** Long after any call */
const FORGOTTEN_MS = 24 * 3600_000

function send(from: number, to: number, action: string, more: Partial<Packet> = {}): void {
  channel.deliver(to, { action, sender: String(from), receiver: String(to), timestamp: now(), ...more })
}

/** To the other devices of the one who asks */
function sendHome({ actor, session }: Request, sender: number, action: string, more: Partial<Packet> = {}): void {
  channel.deliver(actor.id, { action, sender: String(sender), receiver: String(actor.id), timestamp: now(), ...more }, session)
}

const inviteAction = ({ tag, isVideo }: Readonly<Call>) => tag ? isVideo ? ACTION.groupVideoCall : ACTION.groupVoiceCall : isVideo ? ACTION.videoCall : ACTION.voiceCall

function ring(call: Readonly<Call>, from: number, uid: number, more: Partial<Packet> = {}): void {
  const invitation = nextId()
  changeMember(call, uid, { state: 'rings', invitation, invitedAt: now() })
  send(from, uid, inviteAction(call), { id: invitation, ...more })
}

/** Takes back an invitation that was answered or refused, so that no device of the user lists it as missed. */
function settleInvitation(call: Readonly<Call>, uid: number): void {
  const { invitation } = memberOf(call, uid) ?? {}
  if (invitation)
    withdraw(invitation)
}

/** The first device that answers has the call: what another one says afterwards, or what it said before arrives late, ends no talk. */
function mustBeHere(call: Readonly<Call>, { actor, session }: Request): void {
  const { state, cid } = memberOf(call, actor.id)!
  if (state === 'in' && cid !== session.cid)
    throw new Refusal('已经在其他设备接听')
}

function answer(call: Readonly<Call>, request: Request): Readonly<Call> {
  const { actor, session } = request
  mustBeHere(call, request)
  settleInvitation(call, actor.id)
  return changeMember(call, actor.id, { state: 'in', cid: session.cid })
}

function begin(call: Omit<Call, 'id' | 'isMuted' | 'members'>, uids: number[]): Readonly<Call> {
  const invitedAt = now()
  calls.all().filter(({ members }) => members.every(member => invitedAt - member.invitedAt > FORGOTTEN_MS)).forEach(({ id }) => calls.remove(id))
  const members = [call.host, ...uids].map((uid): CallMember => ({ uid, state: uid === call.host ? 'in' : 'rings', invitedAt }))
  return calls.add({ ...call, isMuted: false, members })
}

function betweenTwo(route: Routes): void {
  /** The call of the two, whoever rang; only they can name it. */
  const callWith = ({ actor }: Request, uid: number): Readonly<Call> => {
    const both = [findCall(actor.id, uid), findCall(uid, actor.id)].filter(call => call !== undefined)
    const call = both.find(({ members }) => members.every(({ state }) => state === 'in')) ?? both.at(0)
    if (!call)
      throw new Refusal(OVER)
    return call
  }
  const callFrom = ({ actor, fields }: Request): Readonly<Call> => {
    const call = findCall(fields.number('targetId'), actor.id)
    if (!call)
      throw new Refusal(OVER)
    return call
  }
  const end = (call: Readonly<Call>) => {
    const uids = call.members.map(({ uid }) => uid)
    for (const one of [findCall(uids[0], uids[1]), findCall(uids[1], uids[0])])
      one && calls.remove(one.id)
  }

  for (const kind of ['voice', 'video'] as const) {
    route.once.post(`/webrtc/${kind}`, ({ actor, fields }) => {
      const uid = fields.number('targetId')
      mayWriteTo(actor.id, uid)
      // An app that has started anew knows nothing of the call before.
      const earlier = findCall(actor.id, uid)
      if (earlier)
        calls.remove(earlier.id)
      ring(begin({ tag: '', host: actor.id, isVideo: kind === 'video' }, [uid]), actor.id, uid)
    })
  }

  route.post('/webrtc/accept', (request) => {
    const { actor } = request
    const call = answer(callFrom(request), request)
    send(actor.id, call.host, PAIR.accept)
    sendHome(request, call.host, PAIR.acceptedElsewhere)
  })
  for (const answer of ['reject', 'busy'] as const) {
    route.post(`/webrtc/${answer}`, (request) => {
      const call = callFrom(request)
      mustBeHere(call, request)
      settleInvitation(call, request.actor.id)
      calls.remove(call.id)
      send(request.actor.id, call.host, PAIR[answer])
      sendHome(request, call.host, PAIR.refusedElsewhere)
    })
  }
  route.post('/webrtc/cancel', ({ actor, fields }) => {
    const uid = fields.number('targetId')
    const call = findCall(actor.id, uid)
    if (!call)
      return
    calls.remove(call.id)
    send(actor.id, uid, PAIR.cancel)
  })
  route.post('/webrtc/hangup', (request) => {
    const uid = request.fields.number('targetId')
    end(callWith(request, uid))
    send(request.actor.id, uid, PAIR.hangup)
  })
  for (const signal of ['offer', 'answer', 'ice'] as const) {
    route.post(`/webrtc/transmit/${signal}`, (request) => {
      const uid = request.fields.number('uid')
      if (callWith(request, uid).members.some(({ state }) => state !== 'in'))
        throw new Refusal(OVER)
      send(request.actor.id, uid, PAIR[signal], { content: request.fields.text('content') })
    })
  }
}

function ofSeveral(route: Routes): void {
  /** The call that the request names; who asks must have been invited. */
  const named = ({ actor, fields }: Request, ...states: CallMember['state'][]): Readonly<Call> => {
    const call = callOf(fields.text('tag')).at(0)
    const member = call?.tag && memberOf(call, actor.id)
    if (!member || (states.length && !states.includes(member.state)))
      throw new Refusal(OVER)
    return call!
  }
  const ledBy = (request: Request): Readonly<Call> => {
    const call = named(request)
    if (call.host !== request.actor.id)
      throw new Refusal('只有发起人可以操作')
    return call
  }
  /** To everybody who is there or may still come */
  const tell = (call: Readonly<Call>, from: number, action: string, more: Partial<Packet> = {}) => {
    for (const { uid, state } of call.members) {
      if (uid !== from && state !== 'out')
        send(from, uid, action, { extra: call.tag, ...more })
    }
  }
  const namesOf = (uids: number[]) => JSON.stringify(Object.fromEntries(uids.map(uid => [uid, users.get(uid)?.name ?? ''])))
  const invite = (call: Readonly<Call>, from: number, uid: number) =>
    ring(call, from, uid, { extra: call.tag, content: namesOf(call.members.map(member => member.uid)) })

  /** Who is there needn't be rung. One whose app has ended without a word can be. */
  const isThere = (call: Readonly<Call>, uid: number) => memberOf(call, uid)?.state === 'in' && isInCall(uid, call.tag)

  /** Who may be written to, and those who share a group. Nobody's phone rings for somebody whom they have shut out. */
  const mayInvite = (actor: number, uid: number) => {
    if (findBlock(uid, actor))
      return false
    try {
      mayWriteTo(actor, uid)
      return true
    }
    catch {
      return !!users.get(uid) && uid !== actor && membershipsOf(actor).some(({ groupId }) => findMember(groupId, uid))
    }
  }
  /** One who can't be called keeps nobody else from being called. */
  const inviteesIn = ({ actor, fields }: Request, name: string) => {
    const uids = Object.keys(readJson<object>(fields.record(name)) ?? {}).map(Number).filter(uid => mayInvite(actor.id, uid))
    if (!uids.length)
      throw new Refusal('没有可以邀请的成员')
    return uids
  }

  /** A call ends with the last who was in it; nobody rings for an empty one. */
  const leave = (call: Readonly<Call>, uid: number, action: string) => {
    changeMember(call, uid, { state: 'out' })
    // Nobody is left who could let the others speak again.
    const left = calls.change(call.id, { isMuted: call.isMuted && uid !== call.host })
    tell(left, uid, action)
    if (left.members.some(({ state }) => state === 'in'))
      return
    tell(left, left.host, GROUP.cancel)
    calls.remove(left.id)
  }

  for (const kind of ['voice', 'video'] as const) {
    route.once.post(`/webrtc/group/${kind}`, (request) => {
      const { actor, fields } = request
      const tag = fields.line('tag')
      if (!tag || callOf(tag).length)
        throw new Refusal(OVER)
      const uids = inviteesIn(request, 'member')
      if (uids.length >= siteinfo.rtcGroupMemberLimit)
        throw new Refusal('人数已达上限')
      const call = begin({ tag, host: actor.id, isVideo: kind === 'video' }, uids)
      uids.forEach(uid => invite(call, actor.id, uid))
    })
  }

  route.post('/webrtc/group/accept', (request) => {
    const { actor } = request
    const call = answer(named(request, 'rings', 'in'), request)
    tell(call, actor.id, GROUP.accept)
    sendHome(request, call.host, GROUP.acceptedElsewhere, { extra: call.tag })
    if (call.isMuted && actor.id !== call.host)
      send(call.host, actor.id, GROUP.mute, { extra: call.tag })
  })
  for (const answer of ['reject', 'busy', 'timeout'] as const) {
    route.post(`/webrtc/group/${answer}`, (request) => {
      const call = named(request, 'rings', 'in')
      mustBeHere(call, request)
      leave(call, request.actor.id, GROUP[answer])
      // Nobody took it: the other devices find that out by themselves.
      if (answer === 'timeout')
        return
      settleInvitation(call, request.actor.id)
      sendHome(request, call.host, GROUP.refusedElsewhere, { extra: call.tag })
    })
  }
  route.post('/webrtc/group/quit', (request) => {
    leave(named(request, 'in'), request.actor.id, GROUP.quit)
  })
  for (const end of ['cancel', 'finish'] as const) {
    route.post(`/webrtc/group/${end}`, (request) => {
      const call = ledBy(request)
      tell(call, call.host, GROUP[end])
      calls.remove(call.id)
    })
  }

  route.post('/webrtc/group/add', (request) => {
    const call = named(request, 'in')
    const { actor } = request
    const added = inviteesIn(request, 'newMember').filter(uid => !isThere(call, uid))
    const known = call.members.filter(({ uid }) => !added.includes(uid))
    if (known.length + added.length > siteinfo.rtcGroupMemberLimit)
      throw new Refusal('人数已达上限')
    tell(call, actor.id, GROUP.added, { content: namesOf(added) })
    const members = [...known, ...added.map((uid): CallMember => ({ uid, state: 'rings', invitedAt: now() }))]
    const larger = calls.change(call.id, { members })
    added.forEach(uid => invite(larger, actor.id, uid))
  })
  route.post('/webrtc/group/recall', (request) => {
    const call = named(request, 'in')
    const uid = request.fields.number('uid')
    if (isThere(call, uid))
      return
    if (!memberOf(call, uid) || findBlock(uid, request.actor.id))
      throw new Refusal('对方不在通话中')
    tell(call, request.actor.id, GROUP.recall, { content: String(uid) })
    invite(call, request.actor.id, uid)
  })

  for (const signal of ['offer', 'answer', 'ice'] as const) {
    route.post(`/webrtc/group/transmit/${signal}`, (request) => {
      const { actor, fields } = request
      const call = named(request, 'in')
      const uid = fields.number('uid')
      if (memberOf(call, uid)?.state !== 'in')
        throw new Refusal(OVER)
      const content = fields.text(signal === 'ice' ? 'content' : 'description')
      const flags = { tag: call.tag, audio: fields.number('audio', 1), video: fields.number('video', 0) }
      send(actor.id, uid, GROUP[signal], { content, extra: signal === 'offer' ? JSON.stringify(flags) : call.tag })
    })
  }

  for (const device of ['camera', 'microphone'] as const) {
    route.post(`/webrtc/group/${device}/switch`, (request) => {
      tell(named(request, 'in'), request.actor.id, GROUP[device], { content: String(request.fields.text('value') === 'true') })
    })
  }
  for (const [path, isMuted] of [['disable', true], ['resume', false]] as const) {
    route.post(`/webrtc/group/microphone/${path}`, (request) => {
      const call = calls.change(ledBy(request).id, { isMuted })
      tell(call, call.host, isMuted ? GROUP.mute : GROUP.unmute)
    })
  }
}

/** Carries what the phones of a call say to each other. A signal reaches only those who are in the same call. */
export function webrtc(route: Routes) {
  betweenTwo(route)
  ofSeveral(route)
}
