import { RINGING_MS } from '@/wire/webrtc'

/** The steps of a call, as the user of this device sees them */
export type CallStep
  /** Opening the caller's devices */
  = | 'opening'
  /** Sending the invitation. Even without a response the other phones may ring. */
    | 'inviting'
    | 'calling'
  /** The other side has accepted; no sound yet. */
    | 'connecting'
    | 'ringing'
  /** The user has accepted; no sound yet. */
    | 'answering'
    | 'talking'
    | 'broken'
  /** The user is alone in a group call, which goes on for up to a minute in case somebody returns. */
    | 'alone'
  /** Nobody has joined the group call; the caller may invite again. */
    | 'deserted'

export type CallEvent
  /** Actions of the user */
  = | 'answer' | 'leave' | 'finish'
  /**
   * Events that this device detects. 'invited': the server has accepted the invitation; 'requestRefused', 'noResponse':
   * the request to start or answer the call has failed; 'timedOut': the step took too long; 'yielded': replaced by the
   * other person's simultaneous call
   */
    | 'noDevice' | 'opened' | 'invited' | 'requestRefused' | 'noResponse' | 'connected' | 'broken' | 'alone' | 'timedOut' | 'yielded'
  /** Actions of the others. 'calledAgain': the other person has restarted the app and calls again */
    | 'accepted' | 'refused' | 'busy' | 'cancelled' | 'hungUp' | 'calledAgain'
  /** Actions of the user on another device */
    | 'acceptedElsewhere' | 'refusedElsewhere'

export interface CallOutcome {
  /** The request that tells the server, and through it the others, how the call has ended */
  notify?: 'cancel' | 'reject' | 'hangup' | 'finish' | 'timeout'
  /** The result to save in the call's record; missing if another device handled the call or it never took place */
  result?: 'hangup' | 'rejectCall' | 'cancelCall' | 'busyCall' | 'missed'
  /** The side that the call's record names as the cause of the call's end. 0: this side, 1: the other side */
  by?: 0 | 1
  /** Explains to the user why the call has ended; missing if the user has ended it */
  message?: string
}

export const NO_DEVICE = '请检测摄像头/语音'
const NO_CONNECTION_POSSIBLE = '网络不佳，无法接通'

export const OUTCOMES = {
  noDevice: { message: NO_DEVICE },
  cannotAnswer: { notify: 'reject', message: NO_DEVICE },
  /** The server has refused the call, and the failed request has already shown the server's message. */
  requestRefused: {},
  /** No response came, but the other phones may ring all the same: cancels the invitation. */
  noResponse: { notify: 'cancel', message: NO_CONNECTION_POSSIBLE },
  yielded: { notify: 'cancel' },
  cancelledHere: { notify: 'cancel', result: 'cancelCall', by: 0 },
  unanswered: { notify: 'cancel', result: 'cancelCall', by: 0, message: '对方暂时无人接听' },
  callerCannotConnect: { notify: 'cancel', result: 'cancelCall', by: 0, message: NO_CONNECTION_POSSIBLE },
  calleeCannotConnect: { notify: 'reject', result: 'cancelCall', by: 1, message: NO_CONNECTION_POSSIBLE },
  cancelledThere: { result: 'cancelCall', by: 1, message: '对方已取消' },
  refusedHere: { notify: 'reject', result: 'rejectCall', by: 0 },
  refusedThere: { result: 'rejectCall', by: 1, message: '对方已拒绝' },
  busyThere: { result: 'busyCall', by: 0, message: '对方正忙' },
  missed: { notify: 'timeout', result: 'missed', by: 1 },
  hungUpHere: { notify: 'hangup', result: 'hangup', by: 0 },
  finishedHere: { notify: 'finish', result: 'hangup', by: 0 },
  hungUpThere: { result: 'hangup', by: 1, message: '通话结束' },
  lost: { notify: 'hangup', result: 'hangup', by: 0, message: '网络中断，通话已结束' },
  leftAlone: { notify: 'hangup', result: 'hangup', by: 0, message: '其他成员已离开' },
  acceptedOnOther: { message: '已经在其他设备接听' },
  refusedOnOther: { message: '已经在其他设备拒接' },
} as const satisfies Record<string, CallOutcome>

export type OutcomeName = keyof typeof OUTCOMES

interface StepRules {
  /** How long the step may last before the event 'timedOut' follows. Only 'talking' has no limit. */
  limitMs?: number
  on: Partial<Record<CallEvent, CallStep | OutcomeName>>
}

const DEVICE_TIMEOUT_MS = 60_000
const NO_ANSWER_TIMEOUT_MS = 61_000
const CONNECT_TIMEOUT_MS = 20_000
/**
 * How long the app waits for the connection after the user has answered. Longer than `CONNECT_TIMEOUT_MS`, the caller's
 * limit, so that the caller gives up first and reports it.
 */
const ANSWER_TIMEOUT_MS = 25_000
/**
 * How long a broken connection may take to recover before the call ends. The browser detects the break only after about
 * 5 s, which makes 20 s in total.
 */
const RECONNECT_TIMEOUT_MS = 15_000
const ALONE_TIMEOUT_MS = 60_000

const inCallTransitions: StepRules['on'] = {
  connected: 'talking',
  broken: 'broken',
  alone: 'alone',
  leave: 'hungUpHere',
  finish: 'finishedHere',
  hungUp: 'hungUpThere',
  // While the caller is still connecting, hanging up sends "cancel" instead of "hang up".
  cancelled: 'hungUpThere',
  refused: 'hungUpThere',
  calledAgain: 'hungUpThere',
}

const unansweredTransitions: StepRules['on'] = {
  accepted: 'connecting',
  connected: 'talking',
  refused: 'refusedThere',
  busy: 'busyThere',
  hungUp: 'refusedThere',
  yielded: 'yielded',
  leave: 'cancelledHere',
  finish: 'cancelledHere',
}

export const STEP_RULES: Record<CallStep, StepRules> = {
  opening: { limitMs: DEVICE_TIMEOUT_MS, on: { ...unansweredTransitions, opened: 'inviting', noDevice: 'noDevice', timedOut: 'noDevice' } },
  inviting: { limitMs: NO_ANSWER_TIMEOUT_MS, on: { ...unansweredTransitions, invited: 'calling', requestRefused: 'requestRefused', noResponse: 'noResponse', timedOut: 'noResponse' } },
  calling: { limitMs: NO_ANSWER_TIMEOUT_MS, on: { ...unansweredTransitions, invited: 'calling', alone: 'deserted', timedOut: 'unanswered' } },
  deserted: { limitMs: ALONE_TIMEOUT_MS, on: { ...unansweredTransitions, invited: 'calling', timedOut: 'cancelledHere' } },
  connecting: {
    limitMs: CONNECT_TIMEOUT_MS,
    on: { connected: 'talking', refused: 'refusedThere', hungUp: 'hungUpThere', calledAgain: 'cancelledHere', leave: 'cancelledHere', timedOut: 'callerCannotConnect' },
  },
  ringing: {
    limitMs: RINGING_MS,
    on: {
      answer: 'answering',
      leave: 'refusedHere',
      cancelled: 'cancelledThere',
      hungUp: 'cancelledThere',
      calledAgain: 'cancelledThere',
      acceptedElsewhere: 'acceptedOnOther',
      refusedElsewhere: 'refusedOnOther',
      timedOut: 'missed',
    },
  },
  answering: {
    limitMs: ANSWER_TIMEOUT_MS,
    on: {
      connected: 'talking',
      noDevice: 'cannotAnswer',
      requestRefused: 'requestRefused',
      noResponse: 'calleeCannotConnect',
      leave: 'refusedHere',
      cancelled: 'cancelledThere',
      hungUp: 'cancelledThere',
      calledAgain: 'cancelledThere',
      acceptedElsewhere: 'acceptedOnOther',
      refusedElsewhere: 'refusedOnOther',
      timedOut: 'calleeCannotConnect',
    },
  },
  talking: { on: inCallTransitions },
  broken: { limitMs: RECONNECT_TIMEOUT_MS, on: { ...inCallTransitions, timedOut: 'lost' } },
  alone: { limitMs: ALONE_TIMEOUT_MS, on: { ...inCallTransitions, invited: 'alone', timedOut: 'leftAlone' } },
}

export const isOutcome = (next: CallStep | OutcomeName): next is OutcomeName => next in OUTCOMES

/** Returns the step or outcome that follows the event; undefined if the event has no effect at this step. */
export const nextStepOf = (step: CallStep, event: CallEvent): CallStep | OutcomeName | undefined => STEP_RULES[step].on[event]

export interface CallStateMachine {
  readonly step: CallStep | undefined
  dispatch: (event: CallEvent) => void
}

/** Starts the state machine of one call, which also ends steps that take too long. */
export function startCallStateMachine(first: CallStep, onStep: (step: CallStep) => void, onOutcome: (ending: OutcomeName) => void): CallStateMachine {
  let step: CallStep | undefined
  let timeout: ReturnType<typeof setTimeout>

  function dispatch(event: CallEvent) {
    const next = step && nextStepOf(step, event)
    if (!next)
      return
    if (isOutcome(next)) {
      clearTimeout(timeout)
      step = undefined
      onOutcome(next)
      return
    }
    enter(next)
  }

  function enter(to: CallStep) {
    step = to
    clearTimeout(timeout)
    const { limitMs } = STEP_RULES[to]
    if (limitMs)
      timeout = setTimeout(dispatch, limitMs, 'timedOut')
    onStep(to)
  }

  enter(first)
  return {
    get step() {
      return step
    },
    dispatch,
  }
}
