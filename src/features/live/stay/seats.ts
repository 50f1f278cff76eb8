/*
 * Turns the server's lists of seats into the room's state and joins the microphone and the
 * requests to them. Lists arrive through `hear` while the visit runs and through `take` after
 * coming in or a break; both end in `takeList`, which compares the list with `ownSeat` to see
 * whether the user has sat down, stays or has to rise. Other news goes on to the requests.
 */
import type { Room, RoomSeat } from '../room'
import type { Talk } from './talk'
import type { Visit } from './visit'
import type { EngineHeard, RoomEntrance, SeatList } from '@/wire/roomEngine'
import * as engine from '@/api/roomEngine'
import { toast } from '@/frame/overlays'
import { useUser } from '@/store/user'
import { SAYS } from '@/wire/roomEngine'
import { microphoneIn } from './microphone'
import { requestsIn } from './requests'

/** Who sits. The server's list of seats leads; everything here follows it. */
export function seatsIn(visit: Visit, talk: Talk) {
  const { id, me, isAnchor, state } = visit
  const microphone = microphoneIn(visit, talk)
  const requests = requestsIn(visit)
  // Below any list number from 0 up, so the first list is taken.
  let number = -1

  function rise() {
    state.ownSeat = 'none'
    microphone.rise()
  }

  function takeList({ number: next, seats }: SeatList) {
    // Lists can overtake one another: after number 5, a 4 or another 5 changes nothing.
    if (next <= number)
      return
    number = next
    const anchor = seats.find(({ userId }) => userId === id)
    state.isAnchorMuted = !!anchor && (anchor.isMuted || anchor.isBanned)
    state.seats = seats.filter(({ userId }) => userId !== id).map((seat): RoomSeat => ({ ...seat, isBanMute: seat.isBanned || seat.isMuted }))
    const own = seats.find(({ userId }) => userId === me.id)
    if (own && !isAnchor && state.ownSeat !== 'taken') {
      // Only a tap opens a microphone. Nor does it open in a call: the room would hear it.
      const opens = requests.seated() && !useUser().onLine
      // `requests.seated()` reads 'asked' from `ownSeat`, so this may change only after it; it
      // also clears the invitation, hence its place before the check for a call.
      state.ownSeat = 'taken'
      microphone.sit(own, opens)
    }
    else if (own) {
      microphone.sit(own)
    }
    else if (state.ownSeat === 'taken') {
      rise()
    }
  }

  const work = {
    ...requests.work,
    mute: microphone.mute,
    // `rise` is reached only if the server agrees. When the request fails, the seat stays 'taken'
    // until a list leaves the user out.
    leaveSeat: () => microphone.leave(async () => {
      await engine.leaveSeat(id)
      rise()
    }),
    async guests(next) {
      const { data: { userInfoList, nextSequence } } = await engine.getUserList(id, next)
      return { people: userInfoList, next: nextSequence || undefined }
    },
    async takeOff(userId) {
      await engine.kickUserOffSeatByAdmin(id, userId)
    },
    async ban(userId, isBanned) {
      await talk.order(isBanned ? SAYS.microphoneOff : SAYS.microphoneOn, isBanned ? '您被禁麦了' : '您的麦解禁了', { receiveId: userId })
    },
  } satisfies Partial<Room>

  return {
    work,
    whenCalm: requests.whenCalm,
    /** How the server has it, after coming in or a break */
    take(entrance: RoomEntrance) {
      // Kept beforehand, since `takeList` may already rise. The requests come after it: they leave
      // a 'taken' seat alone, so an old seat must be gone before an open application can set
      // 'asked'.
      const hadSeat = state.ownSeat === 'taken'
      takeList(entrance)
      requests.take(entrance.requests)
      if (hadSeat && state.ownSeat !== 'taken')
        toast('连接中断，您已下麦')
    },
    hear(heard: EngineHeard) {
      if (heard.hear !== 'seats')
        return requests.hear(heard)
      takeList(heard.list)
      if (heard.left)
        toast(`${heard.left}下麦`)
    },
  }
}

export type Seats = ReturnType<typeof seatsIn>
