/*
 * Runs a call of several people on one device. Packets enter through hear, which turns them into
 * events for the whole call, into new ringing members, or into changes to the sender's standing
 * and peer connection. Names, members and ring timers share the member id as their key, and a
 * change of standing goes through settle so that no old timer outlives it. Departures and link
 * changes meet in followLinks, which decides whether the call still waits for somebody. The
 * protected methods hold the requests in which a group call differs from other calls.
 */
import type { CallKind, CallMember } from './call'
import type { CallEvent, End } from './machine'
import type { CallRecord } from './records'
import type { Devices } from '@/features/media/peer'
import type { SocketPacket } from '@/wire/packet'
import type { Signal } from '@/wire/signal'
import type { CallCode, CallMemberMap } from '@/wire/webrtc'
import { onScopeDispose, shallowReactive, watch } from 'vue'
import * as api from '@/api/webrtc'
import { ACTION } from '@/wire/packets'
import { Call, readSignal, signalText } from './call'
import { readNames, tagOf } from './records'

/**
 * These concern the call as a whole, so hear looks here first and needs no sender for them.
 */
const EVENTS: Record<string, CallEvent> = {
  [ACTION.groupCallCancelled]: 'cancelled',
  [ACTION.groupCallFinished]: 'hungUp',
  [ACTION.groupCallAcceptedElsewhere]: 'acceptedElsewhere',
  [ACTION.groupCallRefusedElsewhere]: 'refusedElsewhere',
}
const SIGNALS: Record<string, Signal['kind']> = { [ACTION.groupCallOffer]: 'offer', [ACTION.groupCallAnswer]: 'answer', [ACTION.groupCallIce]: 'ice' }
/**
 * Each of these ends one member's part only; the call goes on for the others.
 */
const GONE: Record<string, CallMember['standing']> = { [ACTION.groupCallRefused]: 'refused', [ACTION.groupCallBusy]: 'busy', [ACTION.groupCallLeft]: 'left', [ACTION.groupCallSilent]: 'silent' }
const SWITCHES: Record<string, keyof Devices> = { [ACTION.groupCallMicrophone]: 'isMicrophoneOn', [ACTION.groupCallCamera]: 'isCameraOn' }

/**
 * Also the starting point for a peer whose devices aren't known yet when its first switch packet
 * comes.
 */
export const ALL_ON: Devices = { isMicrophoneOn: true, isCameraOn: true, isSharing: false }

/** Sharp enough for a tile, and light enough to go to eight others */
const PICTURE = { width: 480, height: 360 }
/**
 * One second less than the machine allows for 'calling': when nobody answers, the members turn
 * 'silent' first and the call becomes 'deserted', from where it can ring again, instead of ending
 * as 'unanswered'.
 */
const ANSWER_MS = 60_000
/** One who comes back later finds the place taken off; the own network gets less time, so that it is named as the reason. */
const LOST_MS = 20_000

export interface GroupCallPlan {
  kind: CallKind
  isCaller: boolean
  me: { id: number, name: string }
  /** Names the call everywhere. */
  tag: string
  host: number
  /** Everybody who is invited, the user too */
  people: CallMemberMap
  /** The group that it was started from */
  gid?: number
}

/** A call of several: each has a line to each other one. */
export class GroupCall extends Call {
  readonly tag: string
  readonly host: number
  readonly gid?: number
  readonly control = shallowReactive({ isAllMuted: false })
  /**
   * Only grows: those who refused or left stay in it, and so in the record.
   */
  private readonly names: CallMemberMap
  /**
   * One timer for each member who rings, by member id.
   */
  private readonly timers = new Map<number, ReturnType<typeof setTimeout>>()

  constructor({ kind, isCaller, me, tag, host, people, gid }: GroupCallPlan) {
    super(kind, isCaller, me.id, tag, PICTURE)
    this.tag = tag
    this.host = host
    this.gid = gid
    this.names = { ...people, [me.id]: people[me.id] ?? me.name }
    // Has to come before the host is settled: ring marks everybody except the user as 'rings' and
    // starts their timers, and settle then stops the host's timer. The other way round the host
    // would ring again.
    this.ring(people)
    // Until the call the caller is the only one who is there.
    if (host !== me.id)
      this.settle(this.memberOf(host), 'in')
    const { media } = this.devices
    this.scope.run(() => {
      onScopeDispose(() => this.timers.forEach(clearTimeout))
      // Both conditions make one value: being silenced with the microphone on is told as off,
      // while with the microphone already off nothing changes and nothing is sent.
      watch(() => media.isMicrophoneOn && !media.isSilenced, on => this.tellSwitch(api.voiceSwitch, on))
      watch(() => media.isCameraOn || media.isSharing, on => this.isVideo && this.tellSwitch(api.cameraSwitch, on))
    })
  }

  /** Everybody who was invited, as the record keeps them */
  get people(): CallMemberMap {
    // A copy, so that callers can't change the names that ring fills.
    return { ...this.names }
  }

  get isHost(): boolean {
    return this.host === this.me
  }

  /**
   * Returns whether the packet belongs to this call, even if it then has no effect. A mute packet
   * never silences the host, and an action not handled here is taken as coming from the member who
   * sent it.
   */
  hear(packet: SocketPacket): boolean {
    if (tagOf(packet) !== this.tag)
      return false
    const { action } = packet
    if (EVENTS[action])
      this.happen(EVENTS[action])
    else if (action === ACTION.groupCallAdded)
      this.ring(readNames(packet.content))
    else if (action === ACTION.groupCallMuted || action === ACTION.groupCallUnmuted)
      this.devices.silence(action === ACTION.groupCallMuted && !this.isHost)
    else if (action === ACTION.groupCallAgain)
      this.ring({ [Number(packet.content)]: this.names[Number(packet.content)] ?? '' })
    else
      this.hearMember(this.memberOf(Number(packet.sender)), action, packet.content)
    return true
  }

  /**
   * Once people have talked, the machine ends with 'finishedHere', which leads to finishCalls;
   * while the others are still being called it ends as 'cancelledHere' instead.
   */
  finish(): void {
    this.happen('finish')
  }

  async add(people: CallMemberMap): Promise<void> {
    // Goes first: if the request fails, nobody is shown as ringing. The names passed here don't
    // include the new people yet, because ring adds them afterwards.
    await api.groupAdd(this.tag, this.code, this.people, people)
    this.ring(people)
    // Takes a 'deserted' call back to 'calling', and starts the time limit of 'calling' or 'alone'
    // afresh. While talking it has no effect.
    this.happen('placed')
  }

  async callAgain({ id, name }: CallMember): Promise<void> {
    await api.groupRecall(this.tag, this.code, this.people, id)
    this.ring({ [id]: name })
    this.happen('placed')
  }

  async muteAll(isAllMuted: boolean): Promise<void> {
    await (isAllMuted ? api.voiceDisable(this.tag) : api.voiceResume(this.tag))
    // Set only after the request has succeeded, so a failed one leaves the old value.
    this.control.isAllMuted = isAllMuted
  }

  protected invite = () => (this.isVideo ? api.callVideos : api.callVoices)(this.people, this.tag)
  protected accept = () => api.acceptCalls(this.tag, this.isVideo)

  protected send(uid: number, signal: Signal) {
    const { tag } = this
    const text = signalText(signal)
    if (signal.kind === 'ice')
      return api.transmitices(tag, uid, text)
    const transmit = signal.kind === 'offer' ? api.transmitoffers : api.transmitanswers
    return transmit({ tag, uid, description: text, video: this.isVideo ? 1 : 0, audio: 1 })
  }

  /**
   * The table holds functions, and only the chosen one is called. A new value of tell needs an
   * entry here.
   */
  protected part(how: NonNullable<End['tell']>) {
    return { cancel: api.cancelCalls, reject: api.rejectCalls, hangup: api.quitCalls, finish: api.finishCalls, timeout: api.timeoutCalls }[how](this.tag)
  }

  /**
   * Who ended the call is passed in but not kept for a group.
   */
  protected record(result: NonNullable<End['result']>, _: 0 | 1, callTime: string): CallRecord {
    const { tag, host, people, isVideo } = this
    return { facts: { tag, host, people, isVideo }, result, callTime }
  }

  private get code(): CallCode {
    return this.isVideo ? '11' : '10'
  }

  private tellSwitch(tell: (tag: string, on: boolean) => Promise<unknown>, on: boolean): void {
    // After the end the step is undefined, which becomes '' and matches none of these.
    if (['calling', 'talking', 'broken', 'alone'].includes(this.state.step ?? ''))
      tell(this.tag, on).catch(error => console.debug('switch', error))
  }

  /** Adds a member whom no packet has announced. */
  private memberOf = (id: number): CallMember => this.members.get(id) ?? this.addMember(id, this.names[id])

  private hearMember(member: CallMember, action: string, content: SocketPacket['content']): void {
    // False while it still rings here and after the end. An acceptance then changes only the
    // standing; once the user answers, those already in send the offers.
    const isIn = this.state.step && this.state.step !== 'ringing'
    if (member.id === this.me)
      return
    if (action in GONE) {
      this.depart(member, GONE[action])
    }
    else if (action === ACTION.groupCallAccepted) {
      this.settle(member, 'in')
      if (isIn)
        this.join(member)
    }
    else if (action in SIGNALS && isIn) {
      const signal = readSignal(SIGNALS[action], content)
      // Whichever signal comes first creates the peer, and later ones reach the same one.
      if (signal)
        (member.peer ?? this.connect(member)).take(signal)
    }
    else if (action in SWITCHES && member.peer) {
      // Keeps the other switches: if the first packet turns the microphone off, the camera still
      // counts as on. Any content but 'true' means off.
      const { state } = member.peer
      state.devices = { ...state.devices ?? ALL_ON, [SWITCHES[action]]: content === 'true' }
    }
  }

  /** The member who was there first makes the offer. The server passes nothing on before it knows the own answer. */
  private async join(member: CallMember): Promise<void> {
    // Connects before waiting, so that signals arriving meanwhile find this peer and don't create
    // a second one.
    const peer = this.connect(member)
    await this.underWay.catch(() => {})
    await peer.begin()
  }

  private ring(people: CallMemberMap): void {
    for (const [key, name] of Object.entries(people)) {
      const id = Number(key)
      this.names[id] ??= name
      if (id === this.me)
        continue
      const member = this.members.get(id) ?? this.addMember(id, name)
      // Whoever already has a connection must not fall back to 'rings'.
      if (member.peer)
        continue
      // Must precede the new timer, since settle clears the one stored under this id.
      this.settle(member, 'rings')
      this.timers.set(id, setTimeout(() => member.standing === 'rings' && this.depart(member, 'silent'), ANSWER_MS))
    }
  }

  private settle(member: CallMember, standing: CallMember['standing']): void {
    clearTimeout(this.timers.get(member.id))
    this.change(member, { standing })
  }

  private depart(member: CallMember, standing: CallMember['standing']): void {
    this.disconnect(member)
    this.settle(member, standing)
    // Nobody is left who could lift the mute: the user may speak again, and does so by a tap of his own.
    if (member.id === this.host && this.devices.media.isSilenced) {
      // In this order the microphone is never on with the silence already lifted.
      this.devices.setMicrophone(false)
      this.devices.silence(false)
    }
    this.followLinks()
  }

  protected override followLinks(): void {
    // Example: of three invited, two refuse and one still rings, so the call waits. When the third
    // turns 'silent' too, 'alone' is reported. A member who is 'in' without a peer counts as still
    // to come.
    const members = [...this.members.values()]
    // It rings on for those who haven't answered yet.
    if (this.state.step === 'calling' && !members.some(({ peer }) => peer))
      return members.some(({ standing }) => standing === 'rings' || standing === 'in') ? undefined : this.happen('alone')
    for (const member of this.members.values()) {
      const { peer } = member
      // Stops this pass, because depart calls followLinks again for the remaining members.
      if (peer?.state.link === 'gone')
        return this.depart(member, 'left')
      if (peer?.state.link === 'broken')
        setTimeout(() => member.peer === peer && peer.state.link === 'broken' && this.depart(member, 'left'), LOST_MS)
    }
    super.followLinks()
  }
}
