import type { Giving } from './giving'
import type { Order } from './order'
import type { Seats } from './seats'
import type { Seen } from './seen'
import type { Visit } from './visit'
import type { ImRoomInfo, RoomExtend } from '@/wire/live'
import type { RoomEntrance } from '@/wire/roomEngine'
import { refusedWith } from '@/api/client'
import * as api from '@/api/live'
import { DIRECTION, ROOM_OVER, SHUT_OUT, VIEWERS } from '@/wire/live'

const AGAIN_MS = 2000

interface Inside {
  seats: Seats
  giving: Giving
  order: Order
  seen: Seen
  /** Asks the room engine to let the user in; who is inside stays there. */
  knock: () => Promise<RoomEntrance>
  /** Somebody else has ended the anchor's room. */
  closed: () => unknown
}

/** The way into a room, and back into it after a break */
export function doorOf(visit: Visit, { seats, giving, order, seen, knock, closed }: Inside) {
  const { id, me, isAnchor, state, isOpen, end } = visit

  function takeRecord(info: ImRoomInfo): RoomExtend | undefined {
    state.info = info
    giving.countLikes(info.giveNum)
    const extension = order.readExtension(info.extend)
    state.direction = extension?.direction ?? DIRECTION.portrait
    return extension
  }

  function refuse(error: unknown): unknown {
    if (!isOpen())
      return
    const isOver = refusedWith(error, ROOM_OVER)
    // The server has heard nothing of this anchor for too long.
    if (isOver && isAnchor && state.phase === 'in')
      return closed()
    end({ by: isOver ? 'over' : refusedWith(error, SHUT_OUT) ? 'shielding' : 'failure' })
  }

  /** Tried again until the user is in, has left, or reads why not. */
  async function enterEngine(): Promise<RoomEntrance | undefined> {
    while (isOpen()) {
      try {
        return await knock()
      }
      catch (error) {
        if (refusedWith(error, SHUT_OUT) || refusedWith(error, ROOM_OVER))
          return void refuse(error)
        await new Promise(resolve => setTimeout(resolve, AGAIN_MS))
      }
    }
  }

  function take(entrance: RoomEntrance): void {
    seats.take(entrance)
    giving.showFigures(entrance)
  }

  async function enter(): Promise<void> {
    const { data: info } = await api.getRoomInfo(id)
    if (!isOpen())
      return
    const extension = takeRecord(info)
    state.isAnchorMuted = !!extension?.isBanMute
    // Its own page asks for the password; who hasn't typed it reads nothing of the room.
    if (info.viewAuthority === VIEWERS.password && !extension)
      return end({ by: 'password' })
    api.getImUserInfo(id, me.id, true).then(({ data }) => state.isSuper = data.isSuperUser, () => {})
    giving.updateFollowing()
    const entrance = await enterEngine()
    if (!entrance || !isOpen())
      return
    take(entrance)
    await seen.open(entrance)
    if (isOpen())
      state.phase = 'in'
  }

  /** What the room has become during a break. A broadcast that has begun since is another one. */
  async function readAgain(): Promise<void> {
    const { data: info } = await api.getRoomInfo(id, true)
    if (isOpen() && info.roomCode !== state.info?.roomCode)
      end({ by: 'dismissed' })
    else if (isOpen())
      takeRecord(info)
  }

  return {
    enter: () => enter().catch((error) => {
      console.debug('room', error)
      refuse(error)
    }),
    async comeBack(): Promise<void> {
      const entrance = state.phase === 'in' ? await seats.whenCalm(enterEngine) : undefined
      if (!entrance || !isOpen())
        return
      take(entrance)
      // His own room's record is what its anchor has made it.
      if (!isAnchor)
        await readAgain().catch(error => console.debug('record', error))
    },
  }
}
