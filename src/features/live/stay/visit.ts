/*
 * Builds the object that the parts of one stay in a room share: the user, the reactive state, an
 * event emitter, an effect scope and timers. `state.phase` steers the timers: once it is neither
 * 'entering' nor 'in', they start no more work. The scope is detached, so no surrounding scope
 * stops it.
 */
import type { Emitter } from 'mitt'
import type { EffectScope } from 'vue'
import type { LiveDevices } from '../devices'
import type { RoomEnd, RoomMoments, RoomState } from '../room'
import mitt from 'mitt'
import { effectScope, shallowReactive } from 'vue'
import { useUser } from '@/store/user'
import { DIRECTION } from '@/wire/live'

export type Moments = { [Name in keyof RoomMoments]: RoomMoments[Name] }

/** One stay in a room, as its parts share it */
export interface Visit {
  readonly id: number
  readonly me: { id: number, name: string }
  readonly isAnchor: boolean
  readonly state: { -readonly [Name in keyof RoomState]: RoomState[Name] }
  readonly devices: LiveDevices
  readonly moments: Emitter<Moments>
  /** What runs as long as the stay */
  readonly scope: EffectScope
  every: (ms: number, work: () => unknown) => void
  after: (ms: number, work: () => unknown) => void
  /** Whatever goes on after a wait asks first whether the user is still here. */
  isOpen: () => boolean
  /** Ends the stay, and with it everything that it has opened. */
  end: (end: RoomEnd) => void
}

/**
 * Shallow: assigning a field notifies watchers, but changing `figures.likes` or pushing to `lines`
 * in place doesn't, so replace the whole value.
 */
const before = (isAnchor: boolean): Visit['state'] => shallowReactive({
  phase: 'entering',
  isManager: false,
  isSuper: false,
  isFollowing: true,
  isMirrored: false,
  isScreen: false,
  direction: DIRECTION.portrait,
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
  loud: new Set(),
  managers: [],
})

export function beginVisit(id: number, devices: LiveDevices, end: Visit['end']): Visit {
  // Needs a signed-in user; without one, the destructuring throws.
  const { id: uid, name } = useUser().user!
  const isAnchor = id === uid
  const state = before(isAnchor)
  const isOpen = () => state.phase === 'entering' || state.phase === 'in'
  return {
    id,
    me: { id: uid, name },
    isAnchor,
    state,
    devices,
    moments: mitt<Moments>(),
    scope: effectScope(true),
    // Runs first after `ms`, not at once. A tick doesn't wait for the previous one, so slow work
    // can overlap.
    every(ms, work) {
      const timer = setInterval(async () => {
        try {
          // Clears itself on the first tick after the stay has closed. The `await` brings
          // rejections to the `catch` too, so one failed run doesn't end the series.
          await (isOpen() ? work() : clearInterval(timer))
        }
        catch (error) {
          console.debug('room', error)
        }
      }, ms)
    },
    after: (ms, work) => void setTimeout(() => isOpen() && work(), ms),
    isOpen,
    end,
  }
}
