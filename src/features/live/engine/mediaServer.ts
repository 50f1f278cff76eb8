import type { OpenRoomMedia, RemoteMedia } from './media'
import type { MediaServerSession } from '@/features/media/mediaServer'
import { shallowReactive } from 'vue'
import { createQueue } from '@/common/flow/createQueue'
import { joinMediaServer } from '@/features/media/mediaServer'

const RETRY_DELAY_MS = 3000

/**
 * Transmits a room's sound and picture through a media server, for rooms with thousands of viewers. Its ticket says
 * whether the user may publish, so taking or leaving a seat requires a new ticket and connection.
 */
export const openMediaServerConnection: OpenRoomMedia = ({ me, own, ticket, renewTicket }) => {
  const participants = shallowReactive(new Map<number, RemoteMedia>())
  const enqueue = createQueue()
  let people = new Map<number, RemoteMedia>()
  /**
   * User ids of the people on seats; undefined until the first list arrives. The media server's first ticket was issued
   * for the same seats, so that list needs no new ticket.
   */
  let seated: Set<number> | undefined
  let session: MediaServerSession | undefined
  let attempts = 0
  let isClosed = false
  let retry: ReturnType<typeof setTimeout>

  function updateParticipants() {
    for (const id of participants.keys()) {
      if (!seated?.has(id) || !people.has(id))
        participants.delete(id)
    }
    people.forEach((state, id) => seated?.has(id) && participants.set(id, state))
  }

  function scheduleRetry() {
    clearTimeout(retry)
    retry = setTimeout(() => !isClosed && reconnect(), RETRY_DELAY_MS)
  }

  async function connect(ticket: string) {
    clearTimeout(retry)
    const attempt = ++attempts
    const joined = new Map<number, RemoteMedia>()
    const next = await joinMediaServer(ticket, {
      joined({ id, state }) {
        joined.set(id, state)
        updateParticipants()
      },
      left(id) {
        joined.delete(id)
        updateParticipants()
      },
      // The server also ends a session when the same user starts the next one; only the loss of the latest session
      // needs a retry.
      lost: () => attempt === attempts && scheduleRetry(),
    })
    if (isClosed)
      return next.leave()
    if (seated?.has(me))
      next.publish(own)
    session?.leave()
    session = next
    people = joined
    updateParticipants()
  }

  function reconnect() {
    enqueue(async () => {
      if (!isClosed)
        await connect(await renewTicket())
    }).catch((error) => {
      console.debug('media server', error)
      scheduleRetry()
    })
  }

  enqueue(() => connect(ticket)).catch(scheduleRetry)

  return {
    participants,
    setSeated(userIds) {
      const wasSeated = seated?.has(me)
      seated = new Set(userIds)
      updateParticipants()
      if (wasSeated !== undefined && wasSeated !== seated.has(me))
        reconnect()
    },
    receiveSignal() {},
    removeUser() {},
    close() {
      isClosed = true
      clearTimeout(retry)
      session?.leave()
      participants.clear()
    },
  }
}
