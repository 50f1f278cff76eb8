import type { CallKind, CallMember } from './call'
import type { CallEvent, End } from './machine'
import type { CallRecord } from './records'
import type { SocketPacket } from '@/wire/packet'
import type { Signal } from '@/wire/signal'
import * as api from '@/api/webrtc'
import { sameId, uniqueName } from '@/common/ids'
import { nextChance } from '@/frame/nextChance'
import { ACTION } from '@/wire/packets'
import { Call, readSignal, signalText } from './call'

const EVENTS: Record<string, CallEvent> = {
  [ACTION.callAccepted]: 'accepted',
  [ACTION.callRefused]: 'refused',
  [ACTION.callBusy]: 'busy',
  [ACTION.callHungUp]: 'hungUp',
  [ACTION.callCancelled]: 'cancelled',
  [ACTION.callAcceptedElsewhere]: 'acceptedElsewhere',
  [ACTION.callRefusedElsewhere]: 'refusedElsewhere',
}
const SIGNALS: Record<string, Signal['kind']> = { [ACTION.callIce]: 'ice', [ACTION.callOffer]: 'offer', [ACTION.callAnswer]: 'answer' }

/** Fills a phone's screen; more would only make slow phones slower. */
const PICTURE = { width: 960, height: 540 }

/** No app starts anew so quickly. */
const CROSSING_MS = 5000
const UNHEARD_MS = 2000

/** A call between two */
export class PairCall extends Call {
  readonly peer: CallMember
  /** Placed again after a lost answer, it is still the same call. */
  private readonly number = uniqueName()
  private acceptedAt = -Infinity
  /** The server's time of it */
  private acceptedBy = -Infinity

  constructor(kind: CallKind, isCaller: boolean, me: number, peer: number) {
    super(kind, isCaller, me, String(peer), PICTURE)
    this.peer = this.addMember(peer)
  }

  /** The caller is still alone. */
  get awaitsOther(): boolean {
    return ['opening', 'inviting', 'calling'].includes(this.state.step ?? '')
  }

  /** The other one has accepted, and this invitation of his own was on its way before, however late it comes. */
  isCrossedBy({ timestamp }: SocketPacket): boolean {
    return this.isCaller && (Number(timestamp) <= this.acceptedBy || performance.now() - this.acceptedAt < CROSSING_MS)
  }

  /** To a call that the other one has placed at the same time */
  giveWay(): void {
    this.happen('gaveWay')
  }

  /** The other app has started again and knows nothing of this call. */
  replace(): void {
    this.happen('calledAnew')
  }

  hear({ action, sender, content, timestamp }: SocketPacket): boolean {
    const event = EVENTS[action]
    // What happened on another device of the user may come in the user's own name.
    const isElsewhere = event === 'acceptedElsewhere' || event === 'refusedElsewhere'
    if (!sameId(sender, this.peer.id) && !(isElsewhere && sameId(sender, this.me)))
      return false
    if (event === 'accepted' && this.awaitsOther) {
      this.acceptedAt = performance.now()
      this.acceptedBy = Number(timestamp)
      this.connect(this.peer).begin()
    }
    // Only a caller can take a call back. One that the other had placed to here at the same time isn't this one.
    if (event && !(event === 'cancelled' && this.isCaller))
      this.happen(event)
    const signal = SIGNALS[action] && readSignal(SIGNALS[action], content)
    // Nothing is answered before the user has answered.
    if (signal && this.state.step && this.state.step !== 'ringing')
      (this.peer.peer ?? this.connect(this.peer)).take(signal)
    return true
  }

  protected override gives(): boolean {
    return !this.isCaller
  }

  protected invite = () => (this.isVideo ? api.callVideo : api.callVoice)(this.peer.id, this.number)

  protected async accept() {
    await api.acceptCall(this.peer.id)
    this.acceptAgain().catch(error => console.debug('accept', error))
  }

  /** Nobody keeps the answer for a caller who has no connection at this moment. */
  private async acceptAgain() {
    await nextChance(UNHEARD_MS)
    while (this.state.step === 'answering' && !this.peer.peer) {
      await api.acceptCall(this.peer.id)
      await nextChance(UNHEARD_MS)
    }
  }

  protected send(_: number, signal: Signal) {
    const transmit = { offer: api.transmitoffer, answer: api.transmitanswer, ice: api.transmitice }[signal.kind]
    return transmit(this.peer.id, signalText(signal))
  }

  protected async part(how: NonNullable<End['tell']>) {
    const { id } = this.peer
    if (how === 'cancel')
      await api.cancelCall(id, this.isVideo)
    else if (how === 'reject')
      await api.rejectCall(id)
    else if (how !== 'timeout')
      await api.hangup(id)
  }

  protected record(result: NonNullable<End['result']>, by: 0 | 1, callTime: string): CallRecord {
    return {
      name: this.peer.name,
      end: {
        event: result === 'missed' ? 'cancelCall' : result,
        direction: by,
        type: this.isCaller ? this.kind : `${this.kind}d`,
        callTime,
        userId: this.me,
        peerId: this.peer.id,
      },
    }
  }
}
