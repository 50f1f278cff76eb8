import type { CallKind, CallParticipant } from './call'
import type { CallRecordContent } from './callRecords'
import type { CallEvent, CallOutcome } from './stateMachine'
import type { SocketPacket } from '@/wire/packet'
import type { Signal } from '@/wire/signal'
import * as api from '@/api/webrtc'
import { createRandomId, sameId } from '@/common/ids'
import { waitForRetryDelayOrNetwork } from '@/frame/waitForRetryDelayOrNetwork'
import { ACTION } from '@/wire/packets'
import { Call, parseSignal, serializeSignal } from './call'

const CALL_EVENTS: Record<string, CallEvent> = {
  [ACTION.callAccepted]: 'accepted',
  [ACTION.callRefused]: 'refused',
  [ACTION.callBusy]: 'busy',
  [ACTION.callHungUp]: 'hungUp',
  [ACTION.callCancelled]: 'cancelled',
  [ACTION.callAcceptedElsewhere]: 'acceptedElsewhere',
  [ACTION.callRefusedElsewhere]: 'refusedElsewhere',
}
const SIGNALS: Record<string, Signal['kind']> = { [ACTION.callIce]: 'ice', [ACTION.callOffer]: 'offer', [ACTION.callAnswer]: 'answer' }

/** Size of the video that the user sends: fills a phone's screen; a larger one would only slow down weaker phones. */
const VIDEO_SIZE = { width: 960, height: 540 }

/**
 * The shortest time in which somebody can accept a call, restart the app and call again. An invitation that arrives
 * sooner after the acceptance is an old one, sent before it.
 */
const MIN_RESTART_MS = 5000
const RETRY_DELAY_MS = 2000

/** A call between two people */
export class PairCall extends Call {
  readonly peer: CallParticipant
  /** Sent with each attempt to start the call, so that the server recognises a retry as the same call */
  private readonly idempotencyKey = createRandomId()
  private acceptedAt = -Infinity
  private acceptedServerTime = -Infinity

  constructor(kind: CallKind, isCaller: boolean, me: number, peer: number) {
    super(kind, isCaller, me, String(peer), VIDEO_SIZE)
    this.peer = this.addMember(peer)
  }

  /** Whether this is an outgoing call that the other person hasn't answered yet */
  get isUnanswered(): boolean {
    return ['opening', 'inviting', 'calling'].includes(this.state.step ?? '')
  }

  /** Whether an invitation from the other person is obsolete, because it was sent before they accepted this call */
  isObsoleteInvitation({ timestamp }: SocketPacket): boolean {
    return this.isCaller && (Number(timestamp) <= this.acceptedServerTime || performance.now() - this.acceptedAt < MIN_RESTART_MS)
  }

  /** Ends this call in favour of the one that the other person has started at the same time. */
  yieldToOtherCall(): void {
    this.dispatch('yielded')
  }

  /** Ends this call because the other person's app was restarted and has started a new one. */
  endForNewCall(): void {
    this.dispatch('calledAgain')
  }

  receive({ action, sender, content, timestamp }: SocketPacket): boolean {
    const event = CALL_EVENTS[action]
    // If the user has answered or declined on another device, the packet's sender may be the user.
    const isElsewhere = event === 'acceptedElsewhere' || event === 'refusedElsewhere'
    if (!sameId(sender, this.peer.id) && !(isElsewhere && sameId(sender, this.me)))
      return false
    if (event === 'accepted' && this.isUnanswered) {
      this.acceptedAt = performance.now()
      this.acceptedServerTime = Number(timestamp)
      this.connect(this.peer).connect()
    }
    // Only the caller can cancel. A cancellation received by the caller belongs to another call, which the other person
    // had started at the same time. And only answered calls can be hung up: before that, the packet is late and belongs
    // to the previous call.
    const isOfOtherCall = event === 'cancelled' ? this.isCaller : event === 'hungUp' && (this.isUnanswered || this.state.step === 'ringing')
    if (event && !isOfOtherCall)
      this.dispatch(event)
    const signal = SIGNALS[action] && parseSignal(SIGNALS[action], content)
    // Ignores WebRTC signals until the user has answered the call.
    if (signal && this.state.step && this.state.step !== 'ringing')
      (this.peer.peer ?? this.connect(this.peer)).receiveSignal(signal)
    return true
  }

  protected override isPolite(): boolean {
    return !this.isCaller
  }

  protected invite = () => (this.isVideo ? api.callVideo : api.callVoice)(this.peer.id, this.idempotencyKey)

  protected async accept() {
    await api.acceptCall(this.peer.id)
    this.repeatAcceptance().catch(error => console.debug('accept', error))
  }

  /**
   * Repeats the acceptance until the caller connects: the server doesn't store it for callers who are offline at this
   * moment.
   */
  private async repeatAcceptance() {
    await waitForRetryDelayOrNetwork(RETRY_DELAY_MS)
    while (this.state.step === 'answering' && !this.peer.peer) {
      await api.acceptCall(this.peer.id)
      await waitForRetryDelayOrNetwork(RETRY_DELAY_MS)
    }
  }

  protected send(_: number, signal: Signal) {
    const transmit = { offer: api.transmitoffer, answer: api.transmitanswer, ice: api.transmitice }[signal.kind]
    return transmit(this.peer.id, serializeSignal(signal))
  }

  protected async sendEnd(how: NonNullable<CallOutcome['notify']>) {
    const { id } = this.peer
    if (how === 'cancel')
      await api.cancelCall(id, this.isVideo)
    else if (how === 'reject')
      await api.rejectCall(id)
    else if (how !== 'timeout')
      await api.hangup(id)
  }

  protected createRecord(result: NonNullable<CallOutcome['result']>, by: 0 | 1, callTime: string): CallRecordContent {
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
