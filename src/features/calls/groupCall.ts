import type { CallKind, CallParticipant } from './call'
import type { CallRecordContent } from './callRecords'
import type { CallEvent, CallOutcome } from './stateMachine'
import type { DeviceState } from '@/features/media/peer'
import type { SocketPacket } from '@/wire/packet'
import type { Signal } from '@/wire/signal'
import type { CallCode, CallMemberMap } from '@/wire/webrtc'
import { onScopeDispose, shallowReactive, watch } from 'vue'
import * as api from '@/api/webrtc'
import { ACTION } from '@/wire/packets'
import { Call, parseSignal, serializeSignal } from './call'
import { extractGroupCallTag, parseMemberNamesById } from './callRecords'

const CALL_EVENTS: Record<string, CallEvent> = {
  [ACTION.groupCallCancelled]: 'cancelled',
  [ACTION.groupCallFinished]: 'hungUp',
  [ACTION.groupCallAcceptedElsewhere]: 'acceptedElsewhere',
  [ACTION.groupCallRefusedElsewhere]: 'refusedElsewhere',
}
const SIGNALS: Record<string, Signal['kind']> = { [ACTION.groupCallOffer]: 'offer', [ACTION.groupCallAnswer]: 'answer', [ACTION.groupCallIce]: 'ice' }
const LEFT_STATUS: Record<string, CallParticipant['status']> = { [ACTION.groupCallRefused]: 'refused', [ACTION.groupCallBusy]: 'busy', [ACTION.groupCallLeft]: 'left', [ACTION.groupCallSilent]: 'silent' }
const DEVICE_SWITCHES: Record<string, keyof DeviceState> = { [ACTION.groupCallMicrophone]: 'isMicrophoneOn', [ACTION.groupCallCamera]: 'isCameraOn' }

export const ALL_DEVICES_ON: DeviceState = { isMicrophoneOn: true, isCameraOn: true, isSharing: false }

/**
 * Size of the video that the user sends: sharp enough for a member's tile, and small enough to be sent to eight people
 */
const VIDEO_SIZE = { width: 480, height: 360 }
const MEMBER_RINGING_MS = 60_000
/**
 * How long a member's connection may be interrupted before the member is removed. Longer than the call's own limit: if
 * the user's network fails, the call ends first and names that as the reason.
 */
const MEMBER_TIMEOUT_MS = 20_000

export interface GroupCallOptions {
  kind: CallKind
  isCaller: boolean
  me: { id: number, name: string }
  /** Identifies the call on all devices */
  tag: string
  host: number
  /** Everybody invited, including the user */
  people: CallMemberMap
  /** The id of the group in which the call was started */
  gid?: number
}

/** A call with several people. Each device is connected directly to every other one. */
export class GroupCall extends Call {
  readonly tag: string
  readonly host: number
  readonly gid?: number
  readonly control = shallowReactive({ isAllMuted: false })
  private readonly names: CallMemberMap
  /** Timers that remove members who don't answer */
  private readonly timers = new Map<number, ReturnType<typeof setTimeout>>()
  /** Timers that remove members whose connection stays interrupted */
  private readonly interruptions = new Map<number, ReturnType<typeof setTimeout>>()

  constructor({ kind, isCaller, me, tag, host, people, gid }: GroupCallOptions) {
    super(kind, isCaller, me.id, tag, VIDEO_SIZE)
    this.tag = tag
    this.host = host
    this.gid = gid
    this.names = { ...people, [me.id]: people[me.id] ?? me.name }
    this.markAsRinging(people)
    // An incoming call begins with only the caller in it.
    if (host !== me.id)
      this.setStatus(this.getOrAddMember(host), 'in')
    const { media } = this.devices
    this.scope.run(() => {
      onScopeDispose(() => [this.timers, this.interruptions].forEach(timers => timers.forEach(clearTimeout)))
      watch(() => media.isMicrophoneOn && !media.isSilenced, on => this.sendSwitch(api.voiceSwitch, on))
      watch(() => media.isCameraOn || media.isSharing, on => this.isVideo && this.sendSwitch(api.cameraSwitch, on))
    })
  }

  /** Names of everybody invited, as saved in the call's record */
  get people(): CallMemberMap {
    return { ...this.names }
  }

  get isHost(): boolean {
    return this.host === this.me
  }

  receive(packet: SocketPacket): boolean {
    if (extractGroupCallTag(packet) !== this.tag)
      return false
    const { action } = packet
    if (CALL_EVENTS[action])
      this.dispatch(CALL_EVENTS[action])
    else if (action === ACTION.groupCallAdded)
      this.markAsRinging(parseMemberNamesById(packet.content))
    else if (action === ACTION.groupCallMuted || action === ACTION.groupCallUnmuted)
      this.devices.setSilenced(action === ACTION.groupCallMuted && !this.isHost)
    else if (action === ACTION.groupCallAgain)
      this.markAsRinging({ [Number(packet.content)]: this.names[Number(packet.content)] ?? '' })
    else
      this.receiveFromMember(this.getOrAddMember(Number(packet.sender)), action, packet.content)
    return true
  }

  finishForAll(): void {
    this.dispatch('finish')
  }

  async add(people: CallMemberMap): Promise<void> {
    await api.groupAdd(this.tag, this.code, this.people, people)
    this.markAsRinging(people)
    this.dispatch('invited')
  }

  async callAgain({ id, name }: CallParticipant): Promise<void> {
    await api.groupRecall(this.tag, this.code, this.people, id)
    this.markAsRinging({ [id]: name })
    this.dispatch('invited')
  }

  async muteAll(isAllMuted: boolean): Promise<void> {
    await (isAllMuted ? api.voiceDisable(this.tag) : api.voiceResume(this.tag))
    this.control.isAllMuted = isAllMuted
  }

  protected invite = () => (this.isVideo ? api.callVideos : api.callVoices)(this.people, this.tag)
  protected accept = () => api.acceptCalls(this.tag, this.isVideo)

  protected send(uid: number, signal: Signal) {
    const { tag } = this
    const text = serializeSignal(signal)
    if (signal.kind === 'ice')
      return api.transmitices(tag, uid, text)
    const transmit = signal.kind === 'offer' ? api.transmitoffers : api.transmitanswers
    return transmit({ tag, uid, description: text, video: this.isVideo ? 1 : 0, audio: 1 })
  }

  protected sendEnd(how: NonNullable<CallOutcome['notify']>) {
    return { cancel: api.cancelCalls, reject: api.rejectCalls, hangup: api.quitCalls, finish: api.finishCalls, timeout: api.timeoutCalls }[how](this.tag)
  }

  protected createRecord(result: NonNullable<CallOutcome['result']>, _: 0 | 1, callTime: string): CallRecordContent {
    const { tag, host, people, isVideo } = this
    return { facts: { tag, host, people, isVideo }, result, callTime }
  }

  private get code(): CallCode {
    return this.isVideo ? '11' : '10'
  }

  private sendSwitch(send: (tag: string, on: boolean) => Promise<unknown>, on: boolean): void {
    if (['calling', 'talking', 'broken', 'alone'].includes(this.state.step ?? ''))
      send(this.tag, on).catch(error => console.debug('switch', error))
  }

  /** Returns a member; adds the member first if no packet has announced them. */
  private getOrAddMember = (id: number): CallParticipant => this.members.get(id) ?? this.addMember(id, this.names[id])

  private receiveFromMember(member: CallParticipant, action: string, content: SocketPacket['content']): void {
    const isIn = this.state.step && this.state.step !== 'ringing'
    if (member.id === this.me)
      return
    if (action in LEFT_STATUS) {
      this.removeMember(member, LEFT_STATUS[action])
    }
    else if (action === ACTION.groupCallAccepted) {
      this.setStatus(member, 'in')
      if (isIn)
        this.offerConnection(member)
    }
    else if (action in SIGNALS && isIn) {
      const signal = parseSignal(SIGNALS[action], content)
      if (signal)
        (member.peer ?? this.connect(member)).receiveSignal(signal)
    }
    else if (action in DEVICE_SWITCHES && member.peer) {
      const { state } = member.peer
      state.devices = { ...state.devices ?? ALL_DEVICES_ON, [DEVICE_SWITCHES[action]]: content === 'true' }
    }
  }

  /**
   * Connects to a member who has just joined. Waits until this user's own acceptance was sent, because the server
   * forwards nothing before.
   */
  private async offerConnection(member: CallParticipant): Promise<void> {
    const peer = this.connect(member)
    await this.pendingRequest.catch(() => {})
    await peer.connect()
  }

  private markAsRinging(people: CallMemberMap): void {
    for (const [key, name] of Object.entries(people)) {
      const id = Number(key)
      this.names[id] ??= name
      if (id === this.me)
        continue
      const member = this.members.get(id) ?? this.addMember(id, name)
      if (member.peer)
        continue
      this.setStatus(member, 'rings')
      this.timers.set(id, setTimeout(() => member.status === 'rings' && this.removeMember(member, 'silent'), MEMBER_RINGING_MS))
    }
  }

  private setStatus(member: CallParticipant, status: CallParticipant['status']): void {
    clearTimeout(this.timers.get(member.id))
    this.update(member, { status })
  }

  private removeMember(member: CallParticipant, status: CallParticipant['status']): void {
    this.disconnect(member)
    this.setStatus(member, status)
    // When the host has left, nobody can undo "mute all": allows the microphone again, but leaves it off until the user
    // turns it on.
    if (member.id === this.host && this.devices.media.isSilenced) {
      this.devices.setMicrophone(false)
      this.devices.setSilenced(false)
    }
    this.updateFromConnections()
  }

  protected override updateFromConnections(): void {
    const members = [...this.members.values()]
    // Nobody is connected yet: keeps calling as long as a member may still answer.
    if (this.state.step === 'calling' && !members.some(({ peer }) => peer))
      return members.some(({ status }) => status === 'rings' || status === 'in') ? undefined : this.dispatch('alone')
    for (const member of this.members.values()) {
      const { peer } = member
      if (peer?.state.link === 'gone')
        return this.removeMember(member, 'left')
      const timer = this.interruptions.get(member.id)
      if (peer?.state.link !== 'broken') {
        clearTimeout(timer)
        this.interruptions.delete(member.id)
      }
      else if (!timer) {
        this.interruptions.set(member.id, setTimeout(() => this.removeMember(member, 'left'), MEMBER_TIMEOUT_MS))
      }
    }
    super.updateFromConnections()
  }
}
