import type { Heard, OpenMedia } from './media'
import type { MediaServerSession } from '@/features/media/mediaServer'
import { shallowReactive } from 'vue'
import { turns } from '@/common/flow/turns'
import { joinMediaServer } from '@/features/media/mediaServer'

const RETRY_DELAY_MS = 3000

/** Rooms with thousands of listeners go through a media server. Its ticket says whether the user may publish, so a seat taken or left needs a new one. */
export const openMediaServer: OpenMedia = ({ me, own, ticket, renewTicket }) => {
  const heard = shallowReactive(new Map<number, Heard>())
  const inTurn = turns()
  let people = new Map<number, Heard>()
  /** Unknown until the first list of seats, which the first ticket belongs to */
  let seated: Set<number> | undefined
  let session: MediaServerSession | undefined
  let attempts = 0
  let isClosed = false
  let retry: ReturnType<typeof setTimeout>

  function showSeated() {
    for (const id of heard.keys()) {
      if (!seated?.has(id) || !people.has(id))
        heard.delete(id)
    }
    people.forEach((state, id) => seated?.has(id) && heard.set(id, state))
  }

  function retryLater() {
    clearTimeout(retry)
    retry = setTimeout(() => !isClosed && renew(), RETRY_DELAY_MS)
  }

  async function connect(ticket: string) {
    clearTimeout(retry)
    const attempt = ++attempts
    const present = new Map<number, Heard>()
    const next = await joinMediaServer(ticket, {
      joined({ id, state }) {
        present.set(id, state)
        showSeated()
      },
      left(id) {
        present.delete(id)
        showSeated()
      },
      // The server also ends a session when the next one of the same user begins.
      lost: () => attempt === attempts && retryLater(),
    })
    if (isClosed)
      return next.leave()
    if (seated?.has(me))
      next.publish(own)
    session?.leave()
    session = next
    people = present
    showSeated()
  }

  function renew() {
    inTurn(async () => {
      if (!isClosed)
        await connect(await renewTicket())
    }).catch((error) => {
      console.debug('media server', error)
      retryLater()
    })
  }

  inTurn(() => connect(ticket)).catch(retryLater)

  return {
    heard,
    seat(userIds) {
      const wasSeated = seated?.has(me)
      seated = new Set(userIds)
      showSeated()
      if (wasSeated !== undefined && wasSeated !== seated.has(me))
        renew()
    },
    take() {},
    gone() {},
    close() {
      isClosed = true
      clearTimeout(retry)
      session?.leave()
      heard.clear()
    },
  }
}
