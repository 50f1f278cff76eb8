import { RING_MS } from '@/wire/webrtc'
/** How far a call has come for the user of this device */
export type Step
  /** The caller's devices open. */
  = | 'opening'
  /** The invitation is on its way: without an answer the others may ring all the same. */
    | 'inviting'
    | 'calling'
  /** The other one has accepted; nothing is heard yet. */
    | 'connecting'
    | 'ringing'
  /** The user has accepted; nothing is heard yet. */
    | 'answering'
    | 'talking'
    | 'broken'
  /** Everybody else has left a call of several. */
    | 'alone'
  /** Nobody wants to come into it; the caller may ring again. */
    | 'deserted'

export type CallEvent
  /** What the user does */
  = | 'answer' | 'leave' | 'finish'
  /** What this device finds out */
    | 'noDevice' | 'opened' | 'placed' | 'notPlaced' | 'unheard' | 'connected' | 'broken' | 'alone' | 'late' | 'gaveWay'
  /** What the others do */
    | 'accepted' | 'refused' | 'busy' | 'cancelled' | 'hungUp' | 'calledAnew'
  /** What the user does on another device */
    | 'acceptedElsewhere' | 'refusedElsewhere'

export interface End {
  /** What the others have to hear, and through them the server */
  tell?: 'cancel' | 'reject' | 'hangup' | 'finish' | 'timeout'
  /** What is kept of the call; nothing when another device or nobody had it */
  result?: 'hangup' | 'rejectCall' | 'cancelCall' | 'busyCall' | 'missed'
  /** 0: this side ended it, 1: the other */
  by?: 0 | 1
  /** Why the page closes, when the user didn't close it */
  say?: string
}

export const NO_DEVICE = '请检测摄像头/语音'
const NO_WAY = '网络不佳，无法接通'

export const ENDS = {
  noDevice: { say: NO_DEVICE },
  cannotAnswer: { tell: 'reject', say: NO_DEVICE },
  /** The server has said why. */
  notPlaced: {},
  /** No answer came: it may ring all the same. */
  notHeard: { tell: 'cancel', say: NO_WAY },
  gaveWay: { tell: 'cancel' },
  cancelledHere: { tell: 'cancel', result: 'cancelCall', by: 0 },
  unanswered: { tell: 'cancel', result: 'cancelCall', by: 0, say: '对方暂时无人接听' },
  noWayThere: { tell: 'cancel', result: 'cancelCall', by: 0, say: NO_WAY },
  noWayHere: { tell: 'reject', result: 'cancelCall', by: 1, say: NO_WAY },
  cancelledThere: { result: 'cancelCall', by: 1, say: '对方已取消' },
  refusedHere: { tell: 'reject', result: 'rejectCall', by: 0 },
  refusedThere: { result: 'rejectCall', by: 1, say: '对方已拒绝' },
  busyThere: { result: 'busyCall', by: 0, say: '对方正忙' },
  missed: { tell: 'timeout', result: 'missed', by: 1 },
  hungUpHere: { tell: 'hangup', result: 'hangup', by: 0 },
  finishedHere: { tell: 'finish', result: 'hangup', by: 0 },
  hungUpThere: { result: 'hangup', by: 1, say: '通话结束' },
  lost: { tell: 'hangup', result: 'hangup', by: 0, say: '网络中断，通话已结束' },
  leftAlone: { tell: 'hangup', result: 'hangup', by: 0, say: '其他成员已离开' },
  acceptedOnOther: { say: '已经在其他设备接听' },
  refusedOnOther: { say: '已经在其他设备拒接' },
} as const satisfies Record<string, End>

export type Ending = keyof typeof ENDS

interface Rules {
  /** No step lasts for ever, except the one that people call for. */
  limitMs?: number
  on: Partial<Record<CallEvent, Step | Ending>>
}

const OPEN_MS = 60_000
const CALL_MS = 61_000
const CONNECT_MS = 20_000
/** The caller gives up first and says so. */
const ANSWER_MS = 25_000
/** A browser notices after some five seconds that nothing comes any more: 20 s together. */
const BROKEN_MS = 15_000
const ALONE_MS = 60_000

const inCall: Rules['on'] = {
  connected: 'talking',
  broken: 'broken',
  alone: 'alone',
  leave: 'hungUpHere',
  finish: 'finishedHere',
  hungUp: 'hungUpThere',
  // The other side may not have heard anything yet, and takes back what it hasn't begun.
  cancelled: 'hungUpThere',
  refused: 'hungUpThere',
  calledAnew: 'hungUpThere',
}

const awaitsOther: Rules['on'] = {
  accepted: 'connecting',
  connected: 'talking',
  refused: 'refusedThere',
  busy: 'busyThere',
  hungUp: 'refusedThere',
  gaveWay: 'gaveWay',
  leave: 'cancelledHere',
  finish: 'cancelledHere',
}

export const RULES: Record<Step, Rules> = {
  opening: { limitMs: OPEN_MS, on: { ...awaitsOther, opened: 'inviting', noDevice: 'noDevice', late: 'noDevice' } },
  inviting: { limitMs: CALL_MS, on: { ...awaitsOther, placed: 'calling', notPlaced: 'notPlaced', unheard: 'notHeard', late: 'notHeard' } },
  calling: { limitMs: CALL_MS, on: { ...awaitsOther, placed: 'calling', alone: 'deserted', late: 'unanswered' } },
  deserted: { limitMs: ALONE_MS, on: { ...awaitsOther, placed: 'calling', late: 'cancelledHere' } },
  connecting: {
    limitMs: CONNECT_MS,
    on: { connected: 'talking', refused: 'refusedThere', hungUp: 'hungUpThere', calledAnew: 'cancelledHere', leave: 'cancelledHere', late: 'noWayThere' },
  },
  ringing: {
    limitMs: RING_MS,
    on: {
      answer: 'answering',
      leave: 'refusedHere',
      cancelled: 'cancelledThere',
      hungUp: 'cancelledThere',
      calledAnew: 'cancelledThere',
      acceptedElsewhere: 'acceptedOnOther',
      refusedElsewhere: 'refusedOnOther',
      late: 'missed',
    },
  },
  answering: {
    limitMs: ANSWER_MS,
    on: {
      connected: 'talking',
      noDevice: 'cannotAnswer',
      notPlaced: 'notPlaced',
      unheard: 'noWayHere',
      leave: 'refusedHere',
      cancelled: 'cancelledThere',
      hungUp: 'cancelledThere',
      calledAnew: 'cancelledThere',
      acceptedElsewhere: 'acceptedOnOther',
      refusedElsewhere: 'refusedOnOther',
      late: 'noWayHere',
    },
  },
  talking: { on: inCall },
  broken: { limitMs: BROKEN_MS, on: { ...inCall, late: 'lost' } },
  alone: { limitMs: ALONE_MS, on: { ...inCall, placed: 'alone', late: 'leftAlone' } },
}

export const isEnding = (outcome: Step | Ending): outcome is Ending => outcome in ENDS

/** Where an event leads; nothing when it doesn't matter at this step. */
export const next = (step: Step, event: CallEvent): Step | Ending | undefined => RULES[step].on[event]

export interface Machine {
  readonly step: Step | undefined
  happen: (event: CallEvent) => void
}

/** Walks through the steps of one call, and ends each that takes too long. */
export function startMachine(first: Step, entered: (step: Step) => void, ended: (ending: Ending) => void): Machine {
  let step: Step | undefined
  let limit: ReturnType<typeof setTimeout>

  function happen(event: CallEvent) {
    const outcome = step && next(step, event)
    if (!outcome)
      return
    if (isEnding(outcome)) {
      clearTimeout(limit)
      step = undefined
      ended(outcome)
      return
    }
    enter(outcome)
  }

  function enter(to: Step) {
    step = to
    clearTimeout(limit)
    const { limitMs } = RULES[to]
    if (limitMs)
      limit = setTimeout(happen, limitMs, 'late')
    entered(to)
  }

  enter(first)
  return {
    get step() {
      return step
    },
    happen,
  }
}
