import { shopTicket } from '@/wire/shop'
import { ajax, refusedWith, UNKNOWN } from '../client'

/** Renewed a little before it ends, for requests take their time. */
const EARLY_MS = 30_000

interface Held {
  token: string
  ticket: Promise<string>
  until: number
}

let held: Held | undefined

async function fetchTicket(own: Held): Promise<string> {
  try {
    const { data } = await ajax({ url: '/shopTicket', needToken: true, token: own.token, quiet: true, mayBeUnknown: true, reads: shopTicket })
    own.until = performance.now() + data.lasts_ms - EARLY_MS
    return data.ticket
  }
  catch (error) {
    // A deployment whose shop knows people in another way has no tickets.
    if (refusedWith(error, UNKNOWN))
      return ''
    own.until = 0
    throw error
  }
}

/** Tells the shop who asks. It holds for a short while and for one sign-in; all requests share it. */
export function ticketOf(token: string): Promise<string> {
  if (held?.token === token && held.until > performance.now())
    return held.ticket
  const fresh: Held = { token, ticket: Promise.resolve(''), until: Infinity }
  fresh.ticket = fetchTicket(fresh)
  held = fresh
  return fresh.ticket
}

/** The shop doesn't take that one any more: the next, which another request may have fetched already. */
export async function nextTicket(token: string, refused: string): Promise<string> {
  const own = held
  const known = await own?.ticket.catch(() => refused)
  if (held === own && known === refused)
    held = undefined
  return ticketOf(token)
}
