/*
 * Builds the object through which the parts of a live session share the room's id, state, effects
 * and timers. `state.phase` decides whether the session is open: once it is neither `entering` nor
 * `in`, the timers do no more work. The caller supplies `end`, which has to change the phase and
 * stop the scope.
 */
import type { Emitter } from 'mitt'
import type { EffectScope } from 'vue'
import type { LiveDevices } from '../devices'
import type { RoomEffects, RoomEnd, RoomState } from '../room'
import mitt from 'mitt'
import { effectScope, shallowReactive } from 'vue'
import { useUser } from '@/store/user'
import { SCREEN_DIRECTION } from '@/wire/live'

export type EffectEvents = { [Name in keyof RoomEffects]: RoomEffects[Name] }

/** What the parts of one live session share */
export interface LiveSessionContext {
  readonly id: number
  readonly me: { id: number, name: string }
  readonly isAnchor: boolean
  /**
   * Writable for the session's parts; `joinLiveRoom` hands out the same object as `RoomState`.
   */
  readonly state: { -readonly [Name in keyof RoomState]: RoomState[Name] }
  readonly devices: LiveDevices
  readonly effects: Emitter<EffectEvents>
  /** Holds the watchers that stop when the live session ends */
  readonly scope: EffectScope
  every: (ms: number, work: () => unknown) => void
  after: (ms: number, work: () => unknown) => void
  /** Whether the user is still in the room; check it after every `await`. */
  isOpen: () => boolean
  /** Ends the live session and releases everything it uses. */
  end: (end: RoomEnd) => void
}

/**
 * Only replacing a field triggers watchers, not changing an array or object inside it.
 */
const createInitialState = (isAnchor: boolean): LiveSessionContext['state'] => shallowReactive({
  phase: 'entering',
  isManager: false,
  isSuper: false,
  isFollowing: true,
  isMirrored: false,
  isScreen: false,
  direction: SCREEN_DIRECTION.portrait,
  isAnchorAway: false,
  isAnchorMuted: false,
  figures: { seen: 0, total: 0, people: [], likes: 0, diamonds: 0 },
  lines: [],
  canSendDanmaku: isAnchor,
  seats: [],
  ownSeat: 'none',
  ownMicrophone: 'open',
  applications: [],
  newApplications: 0,
  speaking: new Set(),
  managers: [],
})

export function createLiveSessionContext(id: number, devices: LiveDevices, end: LiveSessionContext['end']): LiveSessionContext {
  // The user must be signed in before a session is created.
  const { id: uid, name } = useUser().user!
  const isAnchor = id === uid
  const state = createInitialState(isAnchor)
  const isOpen = () => state.phase === 'entering' || state.phase === 'in'
  return {
    id,
    me: { id: uid, name },
    isAnchor,
    state,
    devices,
    effects: mitt<EffectEvents>(),
    scope: effectScope(true),
    // The first run comes after `ms`, and runs can overlap if `work` takes longer than that. An
    // error is only logged, so the timer goes on; the first tick after the session has closed
    // clears it.
    every(ms, work) {
      const timer = setInterval(async () => {
        try {
          await (isOpen() ? work() : clearInterval(timer))
        }
        catch (error) {
          console.debug('room', error)
        }
      }, ms)
    },
    // The timeout isn't cancelled when the session ends; the check makes a late call do nothing.
    after: (ms, work) => void setTimeout(() => isOpen() && work(), ms),
    isOpen,
    end,
  }
}
