import type { Audience } from './audience'
import type { LiveSessionContext } from './context'
import type { SessionMedia } from './roomMedia'
import type { Seats } from './seats'
import type { RoomSettings } from './settings'
import type { ImRoomInfo, RoomExtend } from '@/wire/live'
import type { RoomEntrance } from '@/wire/roomEngine'
import { isRefusedWith } from '@/api/client'
import * as api from '@/api/live'
import { BANNED_FROM_ROOM, ROOM_OVER, ROOM_VISIBILITY, SCREEN_DIRECTION } from '@/wire/live'

const RETRY_DELAY_MS = 2000

interface SessionParts {
  seats: Seats
  audience: Audience
  settings: RoomSettings
  media: SessionMedia
  /** Asks the live room server to admit the user; has no effect if the user is in the room already. */
  requestEntry: () => Promise<RoomEntrance>
  /** Called on the anchor's device when the room has ended without the anchor's doing */
  onClosed: () => unknown
}

/** Creates the functions that join a room, and rejoin it after a lost connection. */
export function createRoomJoiner(context: LiveSessionContext, { seats, audience, settings, media, requestEntry, onClosed }: SessionParts) {
  const { id, me, isAnchor, state, isOpen, end } = context

  function applyRoomInfo(info: ImRoomInfo): RoomExtend | undefined {
    state.info = info
    audience.countLikes(info.giveNum)
    const extension = settings.readExtension(info.extend)
    state.direction = extension?.direction ?? SCREEN_DIRECTION.portrait
    return extension
  }

  function handleRefusal(error: unknown): unknown {
    if (!isOpen())
      return
    const isOver = isRefusedWith(error, ROOM_OVER)
    // The server has ended this anchor's room because it received nothing for too long.
    if (isOver && isAnchor && state.phase === 'in')
      return onClosed()
    end({ by: isOver ? 'over' : isRefusedWith(error, BANNED_FROM_ROOM) ? 'shielding' : 'failure' })
  }

  /** Repeats a request for the room until it succeeds, the user isn't admitted, or has left. */
  async function requestWithRetry<T>(request: () => Promise<T>): Promise<T | undefined> {
    while (isOpen()) {
      try {
        return await request()
      }
      catch (error) {
        if (isRefusedWith(error, BANNED_FROM_ROOM) || isRefusedWith(error, ROOM_OVER))
          return void handleRefusal(error)
        await new Promise(resolve => setTimeout(resolve, RETRY_DELAY_MS))
      }
    }
  }

  const enterWithRetry = () => requestWithRetry(requestEntry)

  function applyEntrance(entrance: RoomEntrance): void {
    seats.applyEntrance(entrance)
    audience.updateFigures(entrance)
  }

  async function enter(): Promise<void> {
    // A lost response must not end a broadcast that has just started; viewers can choose another room.
    const response = await (isAnchor ? requestWithRetry(() => api.getRoomInfo(id, { callerRetries: true })) : api.getRoomInfo(id))
    if (!response || !isOpen())
      return
    const { data: info } = response
    const extension = applyRoomInfo(info)
    state.isAnchorMuted = !!extension?.isBanMute
    // The server withholds the room's settings (`extend`) until the user has entered the room's password, which a
    // separate page asks for.
    if (info.viewAuthority === ROOM_VISIBILITY.password && !extension)
      return end({ by: 'password' })
    api.getImUserInfo(id, me.id, true).then(({ data }) => state.isSuper = data.isSuperUser, () => {})
    audience.updateFollowing()
    const entrance = await enterWithRetry()
    if (!entrance || !isOpen())
      return
    applyEntrance(entrance)
    await media.open(entrance)
    if (isOpen())
      state.phase = 'in'
  }

  /** Reloads the room's record after a lost connection. A different room code means that the broadcast has ended. */
  async function reloadRoomInfo(): Promise<void> {
    const { data: info } = await api.getRoomInfo(id, { quiet: true })
    if (isOpen() && info.roomCode !== state.info?.roomCode)
      end({ by: 'dismissed' })
    else if (isOpen())
      applyRoomInfo(info)
  }

  return {
    enter: () => enter().catch((error) => {
      console.debug('room', error)
      handleRefusal(error)
    }),
    async rejoin(): Promise<void> {
      const entrance = state.phase === 'in' ? await seats.fetchUntilStable(enterWithRetry) : undefined
      if (!entrance || !isOpen())
        return
      applyEntrance(entrance)
      // Only viewers reload the room's settings: the anchor's device may have newer ones than the server.
      if (!isAnchor)
        await reloadRoomInfo().catch(error => console.debug('record', error))
    },
  }
}
