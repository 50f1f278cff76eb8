import type { Session } from '../world/sessions'
import type { ShopTicket } from '@/wire/shop'
import { now } from '../clock'
import { isValidSignature, signText } from '../world/secret'
import { findValidSessionById } from '../world/sessions'

const VALID_MS = 10 * 60_000
const PURPOSE = 'shop'

/**
 * Creates a ticket that proves the user's session to the shop for ten minutes. In production, the shop is a separate
 * server and must never get the user's token.
 */
export function createShopTicket({ id }: Readonly<Session>): ShopTicket {
  const text = `${id}.${now() + VALID_MS}`
  return { ticket: `${text}.${signText(`${PURPOSE} ${text}`)}`, lasts_ms: VALID_MS }
}

/** Returns the session that a ticket for the shop was created for, if the ticket and the session are still valid. */
export function findSessionByShopTicket(ticket: string): Readonly<Session> | undefined {
  const [, text = '', until = '', signature = ''] = /^(\d{1,15}\.(\d{1,15}))\.([\w-]{1,100})$/.exec(ticket) ?? []
  if (!isValidSignature(`${PURPOSE} ${text}`, signature) || Number(until) < now())
    return undefined
  return findValidSessionById(Number.parseInt(text))
}
