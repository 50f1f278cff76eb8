import type { RequestContext } from '../kernel'
import type { Session } from '../world/sessions'
import { randomBytes } from 'node:crypto'
import { channel } from '../channel'
import { leaveAllRooms } from '../live/presence'
import { closeSocket } from '../messaging/connections'
import { claimMailbox } from '../messaging/mailboxes'
import { leaveMeetings } from '../messaging/meetings'
import { createSession, sessions, sessionsOf } from '../world/sessions'
import { hasSignedInOn } from './devices'

const PHONE_TYPES = ['5', '6']

export interface Device {
  kind: Session['kind']
  cid: string
  /** Displayed on the device that this one signs out */
  name: string
}

/** Browsers send one of these in place of an installation id; a cookie identifies them. */
const SHARED_CIDS = ['', '0', 'H5']
const COOKIE_SECONDS = 400 * 24 * 3600

/** The id of the installation that sent the request, if it has one already */
function cidOf({ fields, request }: RequestContext): string | undefined {
  const cid = fields.text('cid', '')
  return SHARED_CIDS.includes(cid) ? /(?:^|; )installation=([\w-]+)/.exec(request.headers.cookie ?? '')?.[1] : cid
}

/**
 * Groups wrong attempts: each installation on which the user has signed in counts its own, all others count together.
 * So a stranger can't lock the owner out.
 */
export function attemptSourceOf(uid: number | undefined, context: RequestContext): string {
  const cid = cidOf(context)
  return uid && cid && hasSignedInOn(uid, cid) ? cid : 'others'
}

function ensureInstallationCookie(context: RequestContext): string {
  const { reply } = context
  const installation = cidOf(context) ?? randomBytes(16).toString('base64url')
  reply.header('set-cookie', `installation=${installation}; Path=/; Max-Age=${COOKIE_SECONDS}; HttpOnly; SameSite=Strict`)
  return installation
}

const SYSTEMS = [[/iPhone/, 'iPhone'], [/iPad/, 'iPad'], [/Android/, '安卓手机'], [/Windows/, 'Windows电脑'], [/Mac OS/, 'Mac电脑']] as const

/** Describes the device that signs in, by the request's fields and headers. */
export function describeDevice(context: RequestContext): Device {
  const { fields, request: { headers } } = context
  const cid = fields.text('cid', '')
  const model = `${fields.text('deviceBrand', '')} ${fields.text('deviceModel', '')}`.trim()
  const agent = headers['user-agent'] ?? ''
  return {
    kind: PHONE_TYPES.includes(String(headers['x-app-type'] ?? PHONE_TYPES[0])) ? 'phone' : 'desktop',
    cid: SHARED_CIDS.includes(cid) ? ensureInstallationCookie(context) : cid,
    name: model || SYSTEMS.find(([mark]) => mark.test(agent))?.[1] || '浏览器',
  }
}

/** Creates a session and returns its token. Signs out the user's other device of the same kind. */
export function openSession(userId: number, { kind, cid, name }: Device): string {
  for (const earlier of sessionsOf(userId).filter(session => session.kind === kind)) {
    if (earlier.cid !== cid)
      channel.signedInElsewhere(earlier, name)
    endSession(earlier)
  }
  claimMailbox({ userId, cid })
  return createSession(userId, kind, cid)
}

export function endSession(session: Readonly<Session>): void {
  closeSocket(session)
  leaveMeetings(session)
  leaveAllRooms(session)
  claimMailbox(session)
  sessions.remove(session.id)
}

export function endSessionsOf(userId: number, except?: Readonly<Session>): void {
  sessionsOf(userId).filter(({ id }) => id !== except?.id).forEach(endSession)
}
