import type { CallEvent, End, Machine, Step } from './machine'
import type { CallRecord } from './records'
import type { PictureSize } from '@/features/media/ownMedia'
import type { SocketPacket } from '@/wire/packet'
import type { Signal } from '@/wire/signal'
import { effectScope, shallowReactive, watch } from 'vue'
import { isRefusal } from '@/api/client'
import { FindUserById } from '@/api/friend'
import { readJson } from '@/common/json'
import { findUser } from '@/data/people/users'
import { database } from '@/db/session'
import { OwnDevices } from '@/features/media/ownMedia'
import { PARTING_MS, Peer } from '@/features/media/peer'
import { nextChance } from '@/frame/nextChance'
import { toast } from '@/frame/overlays'
import { grantOf } from '@/platform/permissions'
import { useUser } from '@/store/user'
import { clockText } from './clock'
import { ENDS, NO_DEVICE, startMachine } from './machine'
import { keepCall, noteCall } from './records'

export type CallKind = 'voice' | 'video'

/** Somebody else in the call */
export interface CallMember {
  readonly id: number
  name: string
  standing: 'rings' | 'in' | 'busy' | 'refused' | 'left' | 'silent'
  /** Sound and picture, once both are in */
  peer?: Peer
}

export interface CallState {
  /** Missing once the call has ended */
  step?: Step
  /** How long they have talked */
  seconds: number
  /** How it ended */
  end?: End
}

/** As long as the others would ring */
const FAREWELL_MS = 60_000
/** So long a call waits for a network to begin on. */
const PATIENCE_MS = 10_000
const AGAIN_MS = 2000

/** The last call of each name: a word that belongs to one before it would end this one. */
const newest = new Map<string, Call>()

/** What the server carries of a candidate */
const iceText = ({ candidate, sdpMLineIndex, sdpMid }: RTCIceCandidateInit) => JSON.stringify({ candidate, sdpMLineIndex, sdpMid })

export function signalText(signal: Signal): string {
  return signal.kind === 'ice' ? iceText(signal.candidate) : signal.sdp
}

export function readSignal(kind: Signal['kind'], content: unknown): Signal | undefined {
  if (kind !== 'ice')
    return { kind, sdp: String(content ?? '') }
  const candidate = readJson<RTCIceCandidateInit>(content)
  return candidate && { kind, candidate }
}

/** Customer service may call those who don't know it, and be called by them. */
async function nameOf(id: number): Promise<string> {
  const name = (await findUser(id))?.name
  return name || ((await FindUserById(id)).data?.name ?? '')
}

/**
 * One call of this device, from the first ring to its end: the machine says how far it has come, everything else
 * follows from that. What travels to the server and what is kept is up to the two kinds of calls.
 */
export abstract class Call {
  readonly state = shallowReactive<CallState>({ seconds: 0 })
  readonly members = shallowReactive(new Map<number, CallMember>())
  readonly devices: OwnDevices

  /** What is followed until the call ends */
  protected readonly scope = effectScope(true)
  private readonly machine: Machine
  private clock?: ReturnType<typeof setInterval>
  /** What called this device */
  invitation?: SocketPacket
  /** Resolves when what the call leaves behind is written down. */
  isKept: Promise<void> = Promise.resolve()
  /** Closed as long as the user hasn't asked for a picture of himself */
  protected hasCamera: boolean
  /** The invitation or the answer on its way: what is said afterwards must not overtake it. */
  protected underWay: Promise<unknown> = Promise.resolve()

  /** `name`: what the server knows the call by, the other one or its tag */
  constructor(readonly kind: CallKind, readonly isCaller: boolean, protected readonly me: number, private readonly name: string, size: PictureSize) {
    this.devices = new OwnDevices(size)
    this.hasCamera = kind === 'video'
    newest.set(name, this)
    this.machine = startMachine(isCaller ? 'opening' : 'ringing', step => this.enter(step), ending => this.end(ENDS[ending]))
  }

  /** Takes a packet of this call; answers whether it was one. */
  abstract hear(packet: SocketPacket): boolean

  protected abstract invite(): Promise<unknown>
  protected abstract accept(): Promise<unknown>
  protected abstract send(uid: number, signal: Signal): Promise<unknown>
  protected abstract part(how: NonNullable<End['tell']>): Promise<unknown>
  protected abstract record(result: NonNullable<End['result']>, by: 0 | 1, callTime: string): CallRecord

  get isVideo(): boolean {
    return this.kind === 'video'
  }

  /** Opens the caller's devices and rings the others. */
  async place(): Promise<void> {
    if (!await this.openDevices())
      return
    this.happen('opened')
    this.underWay = this.sayUntilHeard(() => this.invite(), PATIENCE_MS, () => this.state.step === 'inviting')
    this.underWay.then(() => this.happen('placed'), error => this.happen(isRefusal(error) ? 'notPlaced' : 'unheard'))
  }

  async answer(hasCamera = this.isVideo): Promise<void> {
    if (this.state.step !== 'ringing')
      return
    this.hasCamera = hasCamera && this.isVideo
    this.happen('answer')
    // Who still has to allow the microphone may say no: only then is the other one told.
    const opening = this.openDevices()
    if (await grantOf('microphone') !== 'granted' && !await opening)
      return
    this.underWay = this.sayUntilHeard(() => this.accept(), PATIENCE_MS, () => this.state.step === 'answering')
    this.underWay.catch(error => this.happen(isRefusal(error) ? 'notPlaced' : 'unheard'))
  }

  leave(): void {
    this.happen('leave')
  }

  protected happen(event: CallEvent): void {
    this.machine.happen(event)
  }

  /** The line to a member, of whom it is known that he is in the call */
  protected connect(member: CallMember): Peer {
    const peer = new Peer({
      own: this.devices.media,
      hasPicture: this.isVideo,
      polite: this.gives(member.id),
      send: signal => this.send(member.id, signal),
    })
    this.disconnect(member)
    this.change(member, { peer, standing: 'in' })
    this.scope.run(() => watch(() => peer.state.link, () => this.followLinks(), { flush: 'sync' }))
    return peer
  }

  protected disconnect(member: CallMember): void {
    member.peer?.close()
    if (member.peer)
      this.change(member, { peer: undefined })
  }

  /** Whether the other one's offer counts when both offer at once */
  protected gives(uid: number): boolean {
    return this.me > uid
  }

  protected change(member: CallMember, changes: Partial<CallMember>): void {
    Object.assign(member, changes)
  }

  /** Under the name that the user knows; `name` is what the others say. */
  protected addMember(id: number, name = ''): CallMember {
    const member = shallowReactive<CallMember>({ id, name: useUser().aliasMap[id] || name, standing: 'rings' })
    this.members.set(id, member)
    if (!member.name)
      nameOf(id).then(name => member.name = name).catch(error => console.debug('name', error))
    return member
  }

  protected followLinks(): void {
    const links = [...this.members.values()].flatMap(({ peer }) => peer ? [peer.state.link] : [])
    if (links.length && links.every(link => link === 'gone'))
      this.happen('hungUp')
    else if (links.includes('connected'))
      this.happen('connected')
    else if (links.includes('broken'))
      this.happen('broken')
    else if (!links.length)
      this.happen('alone')
  }

  private async openDevices(): Promise<boolean> {
    try {
      await this.devices.open({ microphone: true, camera: this.hasCamera }).catch(error => this.openWithoutCamera(error))
      return true
    }
    catch (error) {
      console.debug('devices', error)
      this.happen('noDevice')
      // A line may stand sooner than a device answers: who isn't heard has to know it.
      if (this.state.step)
        toast(NO_DEVICE)
      return false
    }
  }

  /** Without a camera the user can still talk. */
  private async openWithoutCamera(error: unknown): Promise<void> {
    if (!this.hasCamera || !this.state.step)
      throw error
    await this.devices.open({ microphone: true, camera: false })
    toast('无法打开摄像头')
  }

  private enter(step: Step): void {
    this.state.step = step
    if (step !== 'talking' || this.clock)
      return
    const start = performance.now()
    this.clock = setInterval(() => this.state.seconds = Math.round((performance.now() - start) / 1000), 1000)
  }

  private end(end: End): void {
    const { tell, result, by, say } = end
    clearInterval(this.clock)
    this.state.end = end
    this.state.step = undefined
    this.scope.stop()
    this.devices.close()
    this.members.forEach(({ peer }) => peer?.close(this.state.seconds))
    if (say)
      toast(say)
    const failed = (what: string) => (error: unknown) => console.debug(what, error)
    if (tell)
      this.underWay.catch(() => {}).then(() => this.sayUntilHeard(() => this.part(tell), FAREWELL_MS, () => newest.get(this.name) === this)).catch(failed('farewell'))
    if (result)
      this.isKept = this.remember(result, by!).catch(failed('call record'))
  }

  /** The others ring, or wait, until they hear it: a word whose answer got lost is said again for as long as it counts. */
  private async sayUntilHeard(say: () => Promise<unknown>, patience: number, counts: () => boolean): Promise<void> {
    const until = performance.now() + patience
    for (;;) {
      try {
        return void await say()
      }
      catch (error) {
        if (isRefusal(error) || performance.now() > until)
          throw error
      }
      await nextChance(AGAIN_MS)
      if (!counts())
        return
    }
  }

  /** Two who talked keep one length, that of the one who hung up: each begins to count when it hears the other. */
  private async remember(result: NonNullable<End['result']>, by: 0 | 1): Promise<void> {
    const db = database()
    let { seconds } = this.state
    const write = (length: number) => this.record(result, by, length ? clockText(length) : '')
    // An app that ends with the call writes it at its next start.
    const { note, forget } = noteCall(write(seconds), db.userId, this.invitation)
    if (seconds && by === 1) {
      await new Promise(resolve => setTimeout(resolve, PARTING_MS))
      const [said] = [...this.members.values()].map(({ peer }) => peer?.state.seconds)
      if (said && Math.abs(said - seconds) <= 2)
        seconds = said
    }
    if (db.closed)
      return
    await keepCall({ ...note, record: write(seconds) }, db)
    forget()
  }
}
