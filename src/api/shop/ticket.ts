import { shopTicket } from '@/wire/shop'
import { ajax, isRefusedWith, NOT_FOUND } from '../client'

/** Shop tickets are renewed this long before they expire, so that none expires during a request. */
const RENEWAL_MARGIN_MS = 30_000

interface CachedTicket {
  token: string
  ticket: Promise<string>
  expiresAt: number
}

let cachedTicket: CachedTicket | undefined

async function fetchTicket(entry: CachedTicket): Promise<string> {
  try {
    const { data } = await ajax({ url: '/shopTicket', needToken: true, token: entry.token, quiet: true, isOptionalEndpoint: true, reads: shopTicket })
    entry.expiresAt = performance.now() + data.lasts_ms - RENEWAL_MARGIN_MS
    return data.ticket
  }
  catch (error) {
    // The main server issues no tickets for the shop: requests to the shop are sent without one.
    if (isRefusedWith(error, NOT_FOUND))
      return ''
    entry.expiresAt = 0
    throw error
  }
}

/**
 * Returns the ticket that identifies the user to the shop, or an empty string on servers without tickets. All requests
 * share it until it expires.
 */
export function getShopTicket(token: string): Promise<string> {
  if (cachedTicket?.token === token && cachedTicket.expiresAt > performance.now())
    return cachedTicket.ticket
  const newTicket: CachedTicket = { token, ticket: Promise.resolve(''), expiresAt: Infinity }
  newTicket.ticket = fetchTicket(newTicket)
  cachedTicket = newTicket
  return newTicket.ticket
}

/**
 * Returns a new ticket to identify the user after the shop has refused `refusedTicket`. If another request has already
 * fetched a new ticket, returns that one.
 */
export async function replaceRefusedShopTicket(token: string, refusedTicket: string): Promise<string> {
  const previousTicket = cachedTicket
  const currentTicket = await previousTicket?.ticket.catch(() => refusedTicket)
  if (cachedTicket === previousTicket && currentTicket === refusedTicket)
    cachedTicket = undefined
  return getShopTicket(token)
}
