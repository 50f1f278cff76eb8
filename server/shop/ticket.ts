import type { Session } from '../world/sessions'
import type { ShopTicket } from '@/wire/shop'
import { now } from '../clock'
import { isValidSignature, signText } from '../world/secret'
import { isSessionValid, sessions } from '../world/sessions'

const VALID_MS = 10 * 60_000
const PURPOSE = 'shop'

/** Creates a ticket for the shop, which is a separate server in production and never gets the user's token. */
export function createShopTicket({ id }: Readonly<Session>): ShopTicket {
  const text = `${id}.${now() + VALID_MS}`
  return { ticket: `${text}.${signText(`${PURPOSE} ${text}`)}`, lasts_ms: VALID_MS }
}

/** The session that a ticket was created for, if both are still valid */
export function findSessionByTicket(ticket: string): Readonly<Session> | undefined {
  const [, text = '', until = '', signature = ''] = /^(\d{1,15}\.(\d{1,15}))\.([\w-]{1,100})$/.exec(ticket) ?? []
  if (!isValidSignature(`${PURPOSE} ${text}`, signature) || Number(until) < now())
    return undefined
  const session = sessions.get(Number.parseInt(text))
  return session && isSessionValid(session) ? session : undefined
}
