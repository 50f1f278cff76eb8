/*
 * Runs the call state machine through sequences of events and checks the exact order of steps and
 * outcomes it reports. A helper starts a machine at a chosen step, feeds it events and returns one
 * list in which steps and the final outcome stand side by side. Fake timers replace the clock, so
 * step limits pass only when a test advances the time. The step names come from the rule table
 * itself, so a step added there is also tested for its time limit and for leaving.
 */
import type { CallEvent, CallStep, OutcomeName } from './stateMachine'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { startCallStateMachine, STEP_RULES } from './stateMachine'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * The list begins with `first`, because the machine reports its starting step before it returns.
 * An event without a rule at the current step adds nothing, nor does one sent after the outcome.
 */
function walk(first: CallStep, ...events: CallEvent[]) {
  const outcomes: (CallStep | OutcomeName)[] = []
  const machine = startCallStateMachine(first, step => outcomes.push(step), ending => outcomes.push(ending))
  // `dispatch` uses no `this` and reads only its first argument, so the index and array that
  // `forEach` adds do no harm.
  events.forEach(machine.dispatch)
  return outcomes
}

describe('call state machine', () => {
  // Rows compare whole lists, so a step entered again counts again: in the group call, 'invited'
  // at 'alone' leads back to 'alone', which therefore appears twice in a row.
  it.each<[what: string, first: CallStep, events: CallEvent[], outcomes: (CallStep | OutcomeName)[]]>([
    ['connects, and ends when the user hangs up', 'opening', ['opened', 'invited', 'accepted', 'connected', 'leave'], ['opening', 'inviting', 'calling', 'connecting', 'talking', 'hungUpHere']],
    ['connects when the other side accepts before the server has confirmed the invitation', 'opening', ['opened', 'accepted', 'invited', 'connected'], ['opening', 'inviting', 'connecting', 'talking']],
    ['ends when the other side declines', 'opening', ['opened', 'invited', 'refused', 'leave'], ['opening', 'inviting', 'calling', 'refusedThere']],
    ['ends when the other side is busy', 'opening', ['opened', 'invited', 'busy'], ['opening', 'inviting', 'calling', 'busyThere']],
    ['continues when only another device of the other person reports busy', 'opening', ['opened', 'invited', 'accepted', 'busy', 'connected', 'busy'], ['opening', 'inviting', 'calling', 'connecting', 'talking']],
    ['ends when the server refuses the invitation', 'opening', ['opened', 'requestRefused'], ['opening', 'inviting', 'requestRefused']],
    ['cancels an invitation that got no response', 'opening', ['opened', 'noResponse'], ['opening', 'inviting', 'noResponse']],
    ['ends when the caller has no microphone', 'opening', ['noDevice'], ['opening', 'noDevice']],
    ['is cancelled when the caller hangs up before it has connected', 'opening', ['opened', 'invited', 'accepted', 'leave'], ['opening', 'inviting', 'calling', 'connecting', 'cancelledHere']],
    ['connects an incoming call, and ends when the caller hangs up', 'ringing', ['answer', 'connected', 'hungUp'], ['ringing', 'answering', 'talking', 'hungUpThere']],
    ['ends when the user declines, and ignores a late answer', 'ringing', ['leave', 'answer'], ['ringing', 'refusedHere']],
    ['stops ringing when answered on another device', 'ringing', ['acceptedElsewhere'], ['ringing', 'acceptedOnOther']],
    ['ends when another device has answered first', 'ringing', ['answer', 'acceptedElsewhere'], ['ringing', 'answering', 'acceptedOnOther']],
    ['declines when the answering user has no microphone', 'ringing', ['answer', 'noDevice'], ['ringing', 'answering', 'cannotAnswer']],
    ['continues after a short loss of the connection', 'ringing', ['answer', 'connected', 'broken', 'connected'], ['ringing', 'answering', 'talking', 'broken', 'talking']],
    ['ends when the caller cancels before being connected', 'ringing', ['answer', 'connected', 'cancelled'], ['ringing', 'answering', 'talking', 'hungUpThere']],
    ['keeps a group call open for a while when everybody else has left', 'opening', ['opened', 'invited', 'connected', 'alone', 'invited', 'connected', 'finish'], ['opening', 'inviting', 'calling', 'talking', 'alone', 'alone', 'talking', 'finishedHere']],
    ['lets the caller invite again when nobody has joined a group call', 'opening', ['opened', 'invited', 'alone', 'invited', 'connected'], ['opening', 'inviting', 'calling', 'deserted', 'calling', 'talking']],
  ])('%s', (_, first, events, outcomes) => expect(walk(first, ...events)).toEqual(outcomes))

  // 'talking' is left out because it has no limit and would never end by itself.
  it.each(Object.keys(STEP_RULES).filter(step => step !== 'talking') as CallStep[])('leaves the step %s after a timeout of about a minute at most', (step) => {
    const outcomes = walk(step)
    // Must exceed the longest limit in the table; 'calling' and 'inviting' take 61 s.
    vi.advanceTimersByTime(65_000)
    // Two entries are the starting step and what the timeout led to.
    expect(outcomes).toHaveLength(2)
    // Ten more minutes show that no timer is left running after the end.
    vi.advanceTimersByTime(600_000)
    expect(outcomes).toHaveLength(2)
  })

  it.each<[CallStep, number, OutcomeName]>([
    ['calling', 61, 'unanswered'],
    ['broken', 15, 'lost'],
    ['connecting', 20, 'callerCannotConnect'],
  ])('ends %s after %d s', (step, seconds, ending) => {
    const outcomes = walk(step)
    // One millisecond short of the limit, for example 60,999 ms for 'calling', the step must still
    // stand.
    vi.advanceTimersByTime(seconds * 1000 - 1)
    expect(outcomes).toEqual([step])
    vi.advanceTimersByTime(1)
    expect(outcomes.at(-1)).toBe(ending)
  })

  it('can be left by the user at every step', () => {
    // A new step without a rule for 'leave' would give a list of one and fail here.
    for (const step of Object.keys(STEP_RULES) as CallStep[])
      expect(walk(step, 'leave')).toHaveLength(2)
  })
})
