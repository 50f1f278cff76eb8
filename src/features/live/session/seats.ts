/*
 * Turns the server's seat lists into the room's state and the user's own seat. Lists come in
 * through `applyEntrance` on joining or rejoining and through `receive` afterwards; both lead to
 * `applySeatList`, which also updates or releases the microphone. Other messages go to the seat
 * requests, which share `state.ownSeat` with this code.
 */
import type { Room, RoomSeat } from '../room'
import type { RoomChat } from './chat'
import type { LiveSessionContext } from './context'
import type { LiveServerMessage, RoomEntrance, SeatList } from '@/wire/roomEngine'
import * as engine from '@/api/roomEngine'
import { removeDirectionMarks } from '@/common/untrusted'
import { toast } from '@/frame/overlays'
import { ROOM_MESSAGE_TYPE } from '@/wire/roomEngine'
import { createOwnSeatMicrophone } from './microphone'
import { createSeatRequests } from './seatRequests'

/**
 * Creates the part of a live session that manages the seats. The server's list is authoritative; microphone and
 * requests follow it.
 */
export function createRoomSeats(context: LiveSessionContext, chat: RoomChat) {
  const { id, me, isAnchor, state } = context
  const microphone = createOwnSeatMicrophone(context, chat)
  const requests = createSeatRequests(context)
  let lastListNumber = -1

  function clearOwnSeat() {
    state.ownSeat = 'none'
    microphone.releaseMicrophone()
  }

  function applySeatList({ number: next, seats }: SeatList) {
    // Drops late and repeated lists: after number 5, another 5 or a 4 changes nothing.
    if (next <= lastListNumber)
      return
    lastListNumber = next
    const anchor = seats.find(({ userId }) => userId === id)
    state.isAnchorMuted = !!anchor && (anchor.isMuted || anchor.isBanned)
    state.seats = seats.filter(({ userId }) => userId !== id).map((seat): RoomSeat => ({ ...seat, isBanMute: seat.isBanned || seat.isMuted }))
    const own = seats.find(({ userId }) => userId === me.id)
    if (own && !isAnchor && state.ownSeat !== 'taken') {
      // Must run before `ownSeat` becomes 'taken', because it recognizes an application by the
      // value 'applied'.
      const wasRequested = requests.finishRequests()
      state.ownSeat = 'taken'
      microphone.updateSeat(own)
      // On a seat that the user didn't ask for, the microphone stays closed. `updateSeat` has to
      // come first, as `openOnSeat` does nothing without a seat.
      if (wasRequested)
        microphone.openOnSeat()
    }
    else if (own) {
      microphone.updateSeat(own)
    }
    else if (state.ownSeat === 'taken') {
      clearOwnSeat()
    }
  }

  const work = {
    ...requests.work,
    setMuted: microphone.setMuted,
    leaveSeat: () => microphone.leave(async () => {
      await engine.leaveSeat(id)
      // Not reached if the request fails: the user then keeps the seat until a list says
      // otherwise.
      clearOwnSeat()
    }),
    async fetchGuests(next) {
      const { data: { userInfoList, nextSequence } } = await engine.getUserList(id, next)
      return { people: userInfoList, next: nextSequence || undefined }
    },
    async removeFromSeat(userId) {
      await engine.kickUserOffSeatByAdmin(id, userId)
    },
    async muteMicrophone(userId, isBanned) {
      await chat.sendCommand(isBanned ? ROOM_MESSAGE_TYPE.microphoneOff : ROOM_MESSAGE_TYPE.microphoneOn, isBanned ? '您被禁麦了' : '您的麦解禁了', { receiveId: userId })
    },
  } satisfies Partial<Room>

  return {
    work,
    openMicrophone: microphone.openOnSeat,
    fetchUntilStable: requests.fetchUntilStable,
    /** Applies the server's state after joining or rejoining. */
    applyEntrance(entrance: RoomEntrance) {
      // Read before the list is applied, which may reset it.
      const hadSeat = state.ownSeat === 'taken'
      applySeatList(entrance)
      // Comes after the list, so that a seat just found there isn't overwritten with 'applied' or
      // 'none'.
      requests.setRequests(entrance.requests)
      if (hadSeat && state.ownSeat !== 'taken')
        toast('连接中断，您已下麦')
    },
    receive(message: LiveServerMessage) {
      if (message.hear !== 'seats')
        return requests.receive(message)
      applySeatList(message.list)
      if (message.left)
        toast(`${removeDirectionMarks(message.left)}下麦`)
    },
  }
}

export type Seats = ReturnType<typeof createRoomSeats>
