import type { Visit } from '../kernel'
import type { Session } from '../world/sessions'
import { randomBytes } from 'node:crypto'
import { channel } from '../channel'
import { leaveRooms } from '../live/presence'
import { hangUp } from '../messaging/lines'
import { useMailbox } from '../messaging/queues'
import { leaveMeetings } from '../messaging/rooms'
import { addSession, sessions, sessionsOf } from '../world/sessions'
import { isRemembered } from './devices'

const PHONE_TYPES = ['5', '6']

export interface Device {
  kind: Session['kind']
  cid: string
  /** As the device that has to leave shows it */
  name: string
}

/** Browsers have no push service; they all call themselves "H5", and a cookie tells them apart. */
const NAMELESS = ['', '0', 'H5']
const COOKIE_SECONDS = 400 * 24 * 3600

/** The installation that asks, when it has a name already */
function cidOf({ fields, request }: Visit): string | undefined {
  const cid = fields.text('cid', '')
  return NAMELESS.includes(cid) ? /(?:^|; )installation=([\w-]+)/.exec(request.headers.cookie ?? '')?.[1] : cid
}

/** Whose wrong tries count together: each installation that the user has proved to be his has its own, all others share theirs. No stranger locks the owner out. */
export function guesserOf(uid: number | undefined, visit: Visit): string {
  const cid = cidOf(visit)
  return uid && cid && isRemembered(uid, cid) ? cid : 'others'
}

function cookieOf(visit: Visit): string {
  const { reply } = visit
  const installation = cidOf(visit) ?? randomBytes(16).toString('base64url')
  reply.header('set-cookie', `installation=${installation}; Path=/; Max-Age=${COOKIE_SECONDS}; HttpOnly; SameSite=Strict`)
  return installation
}

const SYSTEMS = [[/iPhone/, 'iPhone'], [/iPad/, 'iPad'], [/Android/, '安卓手机'], [/Windows/, 'Windows电脑'], [/Mac OS/, 'Mac电脑']] as const

/** The device that signs in, by what every sign-in request says of it */
export function deviceOf(visit: Visit): Device {
  const { fields, request: { headers } } = visit
  const cid = fields.text('cid', '')
  const model = `${fields.text('deviceBrand', '')} ${fields.text('deviceModel', '')}`.trim()
  const agent = headers['user-agent'] ?? ''
  return {
    kind: PHONE_TYPES.includes(String(headers['x-app-type'] ?? PHONE_TYPES[0])) ? 'phone' : 'desktop',
    cid: NAMELESS.includes(cid) ? cookieOf(visit) : cid,
    name: model || SYSTEMS.find(([mark]) => mark.test(agent))?.[1] || '浏览器',
  }
}

/** Signs a device in. Another one of its kind has to leave. */
export function openSession(userId: number, { kind, cid, name }: Device): string {
  for (const earlier of sessionsOf(userId).filter(session => session.kind === kind)) {
    if (earlier.cid !== cid)
      channel.signedInElsewhere(earlier, name)
    endSession(earlier)
  }
  useMailbox({ userId, cid })
  return addSession(userId, kind, cid)
}

export function endSession(session: Readonly<Session>): void {
  hangUp(session)
  leaveMeetings(session)
  leaveRooms(session)
  useMailbox(session)
  sessions.remove(session.id)
}

export function endSessionsOf(userId: number, except?: Readonly<Session>): void {
  sessionsOf(userId).filter(({ id }) => id !== except?.id).forEach(endSession)
}
