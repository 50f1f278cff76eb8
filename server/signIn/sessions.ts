import type { RequestContext } from '../kernel'
import type { Session } from '../world/sessions'
import { randomBytes } from 'node:crypto'
import { channel } from '../channel'
import { closeLiveSocket } from '../live/connections'
import { leaveWatchedLiveRooms } from '../live/presence'
import { closeChannelSocket } from '../messaging/connections'
import { createOrRenewMailbox } from '../messaging/mailboxes'
import { disconnectSessionFromMeetings } from '../messaging/meetings'
import { issueSessionToken, sessions, sessionsOf } from '../world/sessions'
import { hasSignedInOn } from './devices'

const PHONE_APP_TYPES = ['5', '6']

export interface Device {
  kind: Session['kind']
  cid: string
  /** Name of this device. A device that is signed out because of this one displays it. */
  name: string
}

/** What browsers send in place of an installation id. They are told apart by a cookie. */
const BROWSER_CIDS = ['', '0', 'H5']
const COOKIE_MAX_AGE_S = 400 * 24 * 3600

/**
 * Returns the id of the app installation or browser that sent the request; undefined for a browser without our cookie.
 */
function cidOf({ fields, request }: RequestContext): string | undefined {
  const cid = fields.text('cid', '')
  return BROWSER_CIDS.includes(cid) ? /(?:^|; )installation=([\w-]+)/.exec(request.headers.cookie ?? '')?.[1] : cid
}

/**
 * Returns the id of the device that sent the request if the user has signed in on it before, otherwise "others". Wrong
 * attempts are counted separately for each of these, so that a stranger can't lock the owner out.
 */
export function knownDeviceIdOrOthers(uid: number | undefined, context: RequestContext): string {
  const cid = cidOf(context)
  return uid && cid && hasSignedInOn(uid, cid) ? cid : 'others'
}

function setInstallationCookie(context: RequestContext): string {
  const { reply } = context
  const installation = cidOf(context) ?? randomBytes(16).toString('base64url')
  reply.header('set-cookie', `installation=${installation}; Path=/; Max-Age=${COOKIE_MAX_AGE_S}; HttpOnly; SameSite=Strict`)
  return installation
}

const SYSTEMS = [[/iPhone/, 'iPhone'], [/iPad/, 'iPad'], [/Android/, '安卓手机'], [/Windows/, 'Windows电脑'], [/Mac OS/, 'Mac电脑']] as const

/** Returns the id, kind and name of the device that signs in. A browser gets a cookie with its id. */
export function identifyDeviceAndSetCookie(context: RequestContext): Device {
  const { fields, request: { headers } } = context
  const cid = fields.text('cid', '')
  const model = `${fields.text('deviceBrand', '')} ${fields.text('deviceModel', '')}`.trim()
  const agent = headers['user-agent'] ?? ''
  return {
    kind: PHONE_APP_TYPES.includes(String(headers['x-app-type'] ?? PHONE_APP_TYPES[0])) ? 'phone' : 'desktop',
    cid: BROWSER_CIDS.includes(cid) ? setInstallationCookie(context) : cid,
    name: model || SYSTEMS.find(([mark]) => mark.test(agent))?.[1] || '浏览器',
  }
}

/**
 * Creates a session and returns its token. Ends the user's earlier session on a device of the same kind (phone or
 * desktop), and notifies that device.
 */
export function replaceSessionOfSameKind(userId: number, { kind, cid, name }: Device): string {
  for (const earlier of sessionsOf(userId).filter(session => session.kind === kind)) {
    if (earlier.cid !== cid)
      channel.signedInElsewhere(earlier, name)
    endSession(earlier)
  }
  createOrRenewMailbox({ userId, cid })
  return issueSessionToken(userId, kind, cid)
}

export function endSession(session: Readonly<Session>): void {
  closeChannelSocket(session)
  disconnectSessionFromMeetings(session)
  leaveWatchedLiveRooms(session)
  closeLiveSocket(session)
  createOrRenewMailbox(session)
  sessions.remove(session.id)
}

export function endSessionsOf(userId: number, except?: Readonly<Session>): void {
  sessionsOf(userId).filter(({ id }) => id !== except?.id).forEach(endSession)
}
