/*
 * Checks the step machine by feeding it events and comparing everything it reports, in order.
 * Steps and endings go into one list, so a test sees the whole path of a call at once. Time is
 * simulated, which lets the limits of the steps run out without waiting.
 */
import type { CallEvent, Ending, Step } from './machine'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { RULES, startMachine } from './machine'

// Must be in place before a machine starts, because entering the first step already sets its
// limit.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * The first step is reported at once, so it heads each list. The returned array stays connected to
 * the machine: when a test advances the clock later, the ending is added to the same array.
 */
function walk(first: Step, ...events: CallEvent[]) {
  const outcomes: (Step | Ending)[] = []
  const machine = startMachine(first, step => outcomes.push(step), ending => outcomes.push(ending))
  events.forEach(machine.happen)
  return outcomes
}

describe('a call', () => {
  // An event without a rule at the current step adds nothing, such as 'leave' after 'refused' or
  // 'busy' while talking. Entering the same step again does add an entry: 'placed' during 'alone'
  // restarts its limit, hence 'alone' twice in a row.
  it.each<[what: string, first: Step, events: CallEvent[], outcomes: (Step | Ending)[]]>([
    ['is answered and hung up', 'opening', ['opened', 'placed', 'accepted', 'connected', 'leave'], ['opening', 'inviting', 'calling', 'connecting', 'talking', 'hungUpHere']],
    ['is answered before the server has confirmed it', 'opening', ['opened', 'accepted', 'placed', 'connected'], ['opening', 'inviting', 'connecting', 'talking']],
    ['is refused', 'opening', ['opened', 'placed', 'refused', 'leave'], ['opening', 'inviting', 'calling', 'refusedThere']],
    ['meets a busy one', 'opening', ['opened', 'placed', 'busy'], ['opening', 'inviting', 'calling', 'busyThere']],
    ['stays when another device of the one who talks is busy', 'opening', ['opened', 'placed', 'accepted', 'busy', 'connected', 'busy'], ['opening', 'inviting', 'calling', 'connecting', 'talking']],
    ['isn\'t placed', 'opening', ['opened', 'notPlaced'], ['opening', 'inviting', 'notPlaced']],
    ['may ring though no answer came', 'opening', ['opened', 'unheard'], ['opening', 'inviting', 'notHeard']],
    ['has no microphone', 'opening', ['noDevice'], ['opening', 'noDevice']],
    ['is taken back after the answer', 'opening', ['opened', 'placed', 'accepted', 'leave'], ['opening', 'inviting', 'calling', 'connecting', 'cancelledHere']],
    ['is taken by the one who is called', 'ringing', ['answer', 'connected', 'hungUp'], ['ringing', 'answering', 'talking', 'hungUpThere']],
    ['is refused by the one who is called', 'ringing', ['leave', 'answer'], ['ringing', 'refusedHere']],
    ['is answered elsewhere', 'ringing', ['acceptedElsewhere'], ['ringing', 'acceptedOnOther']],
    ['is answered on two devices at once', 'ringing', ['answer', 'acceptedElsewhere'], ['ringing', 'answering', 'acceptedOnOther']],
    ['can\'t be answered without a microphone', 'ringing', ['answer', 'noDevice'], ['ringing', 'answering', 'cannotAnswer']],
    ['goes on after a pause in the network', 'ringing', ['answer', 'connected', 'broken', 'connected'], ['ringing', 'answering', 'talking', 'broken', 'talking']],
    ['ends when the caller hears nothing and takes it back', 'ringing', ['answer', 'connected', 'cancelled'], ['ringing', 'answering', 'talking', 'hungUpThere']],
    ['of several waits for others when everybody has left', 'opening', ['opened', 'placed', 'connected', 'alone', 'placed', 'connected', 'finish'], ['opening', 'inviting', 'calling', 'talking', 'alone', 'alone', 'talking', 'finishedHere']],
    ['of several may ring again when all have refused', 'opening', ['opened', 'placed', 'alone', 'placed', 'connected'], ['opening', 'inviting', 'calling', 'deserted', 'calling', 'talking']],
  ])('%s', (_, first, events, outcomes) => expect(walk(first, ...events)).toEqual(outcomes))

  // 'talking' is left out because it alone has no limit. A new step is covered as soon as it is in
  // RULES.
  it.each(Object.keys(RULES).filter(step => step !== 'talking') as Step[])('doesn\'t stay at %s for more than about a minute', (step) => {
    const outcomes = walk(step)
    // Longer than the longest limit set in the machine, 61 s; the imported RING_MS has to stay
    // within it too. The two outcomes are the step itself and its ending.
    vi.advanceTimersByTime(65_000)
    expect(outcomes).toHaveLength(2)
    // Ten more minutes show that no timer is left after the ending.
    vi.advanceTimersByTime(600_000)
    expect(outcomes).toHaveLength(2)
  })

  it.each<[Step, number, Ending]>([
    ['calling', 61, 'unanswered'],
    ['broken', 15, 'lost'],
    ['connecting', 20, 'noWayThere'],
  ])('ends %s after %d s', (step, seconds, ending) => {
    const outcomes = walk(step)
    // Stops one millisecond short: 'connecting' must still stand at 19,999 ms and end at 20,000
    // ms. This catches a limit that is too short as well as one that is too long.
    vi.advanceTimersByTime(seconds * 1000 - 1)
    expect(outcomes).toEqual([step])
    vi.advanceTimersByTime(1)
    expect(outcomes.at(-1)).toBe(ending)
  })

  it('lets the user leave at every step', () => {
    // A step without a rule for 'leave' would report only itself and give a length of 1.
    for (const step of Object.keys(RULES) as Step[])
      expect(walk(step, 'leave')).toHaveLength(2)
  })
})
