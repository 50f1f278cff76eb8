import type { Session } from '../world/sessions'
import type { ShopTicket } from '@/wire/shop'
import { now } from '../clock'
import { isSigned, sign } from '../world/secret'
import { isOpen, sessions } from '../world/sessions'

const LASTS_MS = 10 * 60_000
const PURPOSE = 'shop'

/** The shop is a server of its own, which never sees a token: it knows people by what the main server has signed. */
export function ticketFor({ id }: Readonly<Session>): ShopTicket {
  const text = `${id}.${now() + LASTS_MS}`
  return { ticket: `${text}.${sign(`${PURPOSE} ${text}`)}`, lasts_ms: LASTS_MS }
}

/** The sign-in that a ticket was given to, while both last */
export function sessionOfTicket(ticket: string): Readonly<Session> | undefined {
  const [, text = '', until = '', signature = ''] = /^(\d{1,15}\.(\d{1,15}))\.([\w-]{1,100})$/.exec(ticket) ?? []
  if (!isSigned(`${PURPOSE} ${text}`, signature) || Number(until) < now())
    return undefined
  const session = sessions.get(Number.parseInt(text))
  return session && isOpen(session) ? session : undefined
}
