import type { CallRecordContent } from './callRecords'
import type { CallEvent, CallOutcome, CallStateMachine, CallStep } from './stateMachine'
import type { CameraResolution } from '@/features/media/ownMedia'
import type { SocketPacket } from '@/wire/packet'
import type { Signal } from '@/wire/signal'
import { effectScope, shallowReactive, watch } from 'vue'
import { isNoResponseError, isRefusal } from '@/api/client'
import { FindUserById } from '@/api/friend'
import { tryParseJson } from '@/common/json'
import { findUser } from '@/data/people/users'
import { database } from '@/db/currentDatabase'
import { OwnDevices } from '@/features/media/ownMedia'
import { CLOSE_DELAY_MS, Peer } from '@/features/media/peer'
import { toast } from '@/frame/overlays'
import { waitForRetryDelayOrNetwork } from '@/frame/waitForRetryDelayOrNetwork'
import { catchUp } from '@/messaging/backlog/catchUp'
import { getPermissionState } from '@/platform/permissions'
import { useUser } from '@/store/user'
import { addPendingCallRecord, saveCallAndMarkHandled } from './callRecords'
import { formatCallDuration } from './formatCallDuration'
import { NO_DEVICE, OUTCOMES, startCallStateMachine } from './stateMachine'

export type CallKind = 'voice' | 'video'

/** Another participant of the call */
export interface CallParticipant {
  readonly id: number
  name: string
  status: 'rings' | 'in' | 'busy' | 'refused' | 'left' | 'silent'
  /** The connection to this member, once both have joined */
  peer?: Peer
}

export interface CallProgress {
  /** The current step; undefined once the call has ended */
  step?: CallStep
  /** How long the participants have been talking */
  seconds: number
  /** The outcome, once the call has ended */
  end?: CallOutcome
}

/** How long the app keeps trying to tell the server that a call has ended: the other phones may ring that long */
const END_TIMEOUT_MS = 60_000
/** How long the request that starts or answers a call is retried while the network fails */
const START_TIMEOUT_MS = 10_000
const RETRY_DELAY_MS = 2000
/** How long a new call waits until the server knows the end of the previous one with the same person */
const PREVIOUS_END_TIMEOUT_MS = 5000

/**
 * The latest call by its `serverKey`, such as the other person's id. Once there is a newer call with the same key, the
 * end of an earlier one is no longer sent again: the server would end the newer call.
 */
const latestCalls = new Map<string, Call>()

/** Formats an ICE candidate as the server expects it: without the field `usernameFragment`. */
const serializeCandidate = ({ candidate, sdpMLineIndex, sdpMid }: RTCIceCandidateInit) => JSON.stringify({ candidate, sdpMLineIndex, sdpMid })

export function serializeSignal(signal: Signal): string {
  return signal.kind === 'ice' ? serializeCandidate(signal.candidate) : signal.sdp
}

export function parseSignal(kind: Signal['kind'], content: unknown): Signal | undefined {
  if (kind !== 'ice')
    return { kind, sdp: String(content ?? '') }
  const candidate = tryParseJson<RTCIceCandidateInit>(content)
  return candidate && { kind, candidate }
}

/** Returns a user's name, if necessary from the server: customer service also talks to people who aren't contacts. */
async function fetchName(id: number): Promise<string> {
  const name = (await findUser(id))?.name
  return name || ((await FindUserById(id)).data?.name ?? '')
}

/**
 * One call on this device, from the first ring to its end. A state machine decides its steps; everything else follows
 * them. Subclasses define the requests to the server and the record that is saved.
 */
export abstract class Call {
  readonly state = shallowReactive<CallProgress>({ seconds: 0 })
  readonly members = shallowReactive(new Map<number, CallParticipant>())
  readonly devices: OwnDevices

  /** Holds the watchers that stop when the call ends */
  protected readonly scope = effectScope(true)
  private readonly machine: CallStateMachine
  private clock?: ReturnType<typeof setInterval>
  /** For incoming calls: the packet that announced the call */
  invitation?: SocketPacket
  /** Resolves when the call's record has been saved. */
  recordSaved: Promise<void> = Promise.resolve()
  /** Whether the user wants to send video */
  protected hasCamera: boolean
  /**
   * The request being sent that starts, answers or ends the call; later ones wait for it, so that they can't overtake
   * it. At first the one that ends the previous call with the same `serverKey`: if it were late, it would end this call.
   */
  protected pendingRequest: Promise<unknown>

  /** `serverKey`: how the server identifies the call, by the other user's id or by the group call's tag */
  constructor(readonly kind: CallKind, readonly isCaller: boolean, protected readonly me: number, private readonly serverKey: string, size: CameraResolution) {
    this.devices = new OwnDevices(size)
    this.hasCamera = kind === 'video'
    this.pendingRequest = Promise.race([latestCalls.get(serverKey)?.pendingRequest.catch(() => {}), new Promise(resolve => setTimeout(resolve, PREVIOUS_END_TIMEOUT_MS))])
    latestCalls.set(serverKey, this)
    this.machine = startCallStateMachine(isCaller ? 'opening' : 'ringing', step => this.onStep(step), ending => this.onOutcome(OUTCOMES[ending]))
  }

  /** Handles a packet from the message channel; returns whether it belongs to this call. */
  abstract receive(packet: SocketPacket): boolean

  protected abstract invite(): Promise<unknown>
  protected abstract accept(): Promise<unknown>
  protected abstract send(uid: number, signal: Signal): Promise<unknown>
  protected abstract sendEnd(how: NonNullable<CallOutcome['notify']>): Promise<unknown>
  protected abstract createRecord(result: NonNullable<CallOutcome['result']>, by: 0 | 1, callTime: string): CallRecordContent

  get isVideo(): boolean {
    return this.kind === 'video'
  }

  /** Opens the caller's devices and invites the others. */
  async dial(): Promise<void> {
    if (!await this.openDevices())
      return
    this.dispatch('opened')
    this.pendingRequest = this.afterPendingRequest(() => this.retryUntilAcknowledged(() => this.invite(), START_TIMEOUT_MS, () => this.state.step === 'inviting'))
    this.pendingRequest.then(() => this.dispatch('invited'), error => this.dispatch(isRefusal(error) ? 'requestRefused' : 'noResponse'))
  }

  async answer(hasCamera = this.isVideo): Promise<void> {
    if (this.state.step !== 'ringing')
      return
    this.hasCamera = hasCamera && this.isVideo
    this.dispatch('answer')
    // If the microphone isn't permitted yet, the user may still refuse it: accepts the call only once it is open.
    const opening = this.openDevices()
    if (await getPermissionState('microphone') !== 'granted' && !await opening)
      return
    this.pendingRequest = this.afterPendingRequest(() => this.retryUntilAcknowledged(() => this.accept(), START_TIMEOUT_MS, () => this.state.step === 'answering'))
    this.pendingRequest.catch(error => this.dispatch(isRefusal(error) ? 'requestRefused' : 'noResponse'))
  }

  leave(): void {
    this.dispatch('leave')
  }

  protected dispatch(event: CallEvent): void {
    this.machine.dispatch(event)
  }

  protected connect(member: CallParticipant): Peer {
    const peer = new Peer({
      own: this.devices.media,
      hasPicture: this.isVideo,
      polite: this.isPolite(member.id),
      send: signal => this.send(member.id, signal),
    })
    this.disconnect(member)
    this.update(member, { peer, status: 'in' })
    this.scope.run(() => watch(() => peer.state.link, () => this.updateFromConnections(), { flush: 'sync' }))
    return peer
  }

  protected disconnect(member: CallParticipant): void {
    member.peer?.close()
    if (member.peer)
      this.update(member, { peer: undefined })
  }

  /**
   * Whether this side accepts the other's offer when both send one at the same time ("polite peer" in WebRTC's perfect
   * negotiation)
   */
  protected isPolite(uid: number): boolean {
    return this.me > uid
  }

  protected update(member: CallParticipant, changes: Partial<CallParticipant>): void {
    Object.assign(member, changes)
  }

  /**
   * Adds a member, named by the user's own alias for them, otherwise by `name`, which other devices have sent. Without
   * either, loads the name.
   */
  protected addMember(id: number, name = ''): CallParticipant {
    const member = shallowReactive<CallParticipant>({ id, name: useUser().aliasMap[id] || name, status: 'rings' })
    this.members.set(id, member)
    if (!member.name)
      fetchName(id).then(name => member.name = name).catch(error => console.debug('name', error))
    return member
  }

  protected updateFromConnections(): void {
    const links = [...this.members.values()].flatMap(({ peer }) => peer ? [peer.state.link] : [])
    if (links.length && links.every(link => link === 'gone'))
      this.dispatch('hungUp')
    else if (links.includes('connected'))
      this.dispatch('connected')
    else if (links.includes('broken'))
      this.dispatch('broken')
    else if (!links.length)
      this.dispatch('alone')
  }

  private afterPendingRequest<T>(send: () => Promise<T>): Promise<T> {
    return this.pendingRequest.catch(() => {}).then(send)
  }

  private async openDevices(): Promise<boolean> {
    try {
      await this.devices.open({ microphone: true, camera: this.hasCamera }).catch(error => this.openWithoutCamera(error))
      return true
    }
    catch (error) {
      console.debug('devices', error)
      this.dispatch('noDevice')
      // A call that is already connected continues without the microphone: tells the user, whom nobody can hear.
      if (this.state.step)
        toast(NO_DEVICE)
      return false
    }
  }

  /** Continues a video call without video if the camera can't be opened. */
  private async openWithoutCamera(error: unknown): Promise<void> {
    if (!this.hasCamera || !this.state.step)
      throw error
    await this.devices.open({ microphone: true, camera: false })
    toast('无法打开摄像头')
  }

  private onStep(step: CallStep): void {
    this.state.step = step
    if (step !== 'talking' || this.clock)
      return
    const start = performance.now()
    this.clock = setInterval(() => this.state.seconds = Math.round((performance.now() - start) / 1000), 1000)
  }

  private onOutcome(end: CallOutcome): void {
    const { notify, result, by, message: endMessage } = end
    clearInterval(this.clock)
    this.state.end = end
    this.state.step = undefined
    this.scope.stop()
    this.devices.close()
    this.members.forEach(({ peer }) => peer?.close(this.state.seconds))
    if (endMessage)
      toast(endMessage)
    const logFailure = (what: string) => (error: unknown) => console.debug(what, error)
    if (notify)
      this.pendingRequest = this.afterPendingRequest(() => this.retryUntilAcknowledged(() => this.sendEnd(notify), END_TIMEOUT_MS, () => this.isLatest())).catch(logFailure('farewell'))
    if (result)
      this.recordSaved = this.saveRecord(result, by!).catch(logFailure('call record'))
  }

  /**
   * Sends a request, and sends it again while responses get lost, for at most `timeoutMs` and only while `isRelevant`
   * returns true: the other phones ring or wait until the server has received it.
   */
  private async retryUntilAcknowledged(send: () => Promise<unknown>, timeoutMs: number, isRelevant: () => boolean | Promise<boolean>): Promise<void> {
    const deadline = performance.now() + timeoutMs
    for (let isRepeated = false; ; isRepeated = true) {
      try {
        if (isRepeated && !await isRelevant())
          return
        return void await send()
      }
      catch (error) {
        if (isRefusal(error) || performance.now() > deadline)
          throw error
      }
      await waitForRetryDelayOrNetwork(RETRY_DELAY_MS)
    }
  }

  /**
   * Whether there is no newer call with the same `serverKey`. Fetches first what has arrived while the connection was
   * lost: the other person may be calling back, and ending this call again would end theirs before it rings.
   */
  private async isLatest(): Promise<boolean> {
    const isNewest = () => latestCalls.get(this.serverKey) === this
    if (isNewest()) {
      await catchUp().catch((error) => {
        if (isNoResponseError(error))
          throw error
      })
    }
    return isNewest()
  }

  /**
   * Saves the call's record. Each side measures the duration from its own connection, so both use the value of the side
   * that hung up.
   */
  private async saveRecord(result: NonNullable<CallOutcome['result']>, by: 0 | 1): Promise<void> {
    const db = database()
    let { seconds } = this.state
    const write = (length: number) => this.createRecord(result, by, length ? formatCallDuration(length) : '')
    // Keeps the record in the key-value storage until the database has saved it: the app may be closed before.
    const { pendingRecord, removePending } = addPendingCallRecord(write(seconds), db.userId, this.invitation)
    if (seconds && by === 1) {
      await new Promise(resolve => setTimeout(resolve, CLOSE_DELAY_MS))
      const [theirSeconds] = [...this.members.values()].map(({ peer }) => peer?.state.seconds)
      if (theirSeconds && Math.abs(theirSeconds - seconds) <= 2)
        seconds = theirSeconds
    }
    if (db.closed)
      return
    await saveCallAndMarkHandled({ ...pendingRecord, record: write(seconds) }, db)
    removePending()
  }
}
