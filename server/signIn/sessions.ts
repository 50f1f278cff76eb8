import type { Visit } from '../kernel'
import type { Stored } from '../world/collection'
import { createHash, randomBytes } from 'node:crypto'
import { channel } from '../channel'
import { hangUp } from '../messaging/lines'
import { collection } from '../world/collection'
import { users } from '../world/people'

export interface Session extends Stored {
  userId: number
  /** The token itself is only with the device. */
  tokenHash: string
  /** One device of a kind is signed in at a time. A new account's first token only serves to send its picture. */
  kind: 'phone' | 'desktop' | 'registration'
  /** The installation, as the push service names it */
  cid: string
  createtime: number
}

const REGISTRATION_MS = 10 * 60_000
/** A disabled account still has to confirm the packet that tells it so. */
const LAST_WORDS_MS = 10_000
const PHONE_TYPES = ['5', '6']

export const sessions = collection<Session>('sessions')
export const sessionsOf = sessions.index(session => session.userId)
const sessionsByHash = sessions.index(session => session.tokenHash)

const hashOf = (token: string) => createHash('sha256').update(token).digest('base64url')

export function sessionOf(token: string): Readonly<Session> | undefined {
  const session = sessionsByHash(hashOf(token)).at(0)
  if (!session)
    return undefined
  const banned = users.get(session.userId)?.banned
  const over = session.kind === 'registration' && Date.now() - session.createtime > REGISTRATION_MS
  return over || (banned && Date.now() - banned > LAST_WORDS_MS) ? undefined : session
}

function open(userId: number, kind: Session['kind'], cid: string): string {
  const token = randomBytes(32).toString('base64url')
  sessions.add({ userId, kind, cid, tokenHash: hashOf(token), createtime: Date.now() })
  return token
}

export const openRegistration = (userId: number) => open(userId, 'registration', '')

export interface Device {
  kind: Session['kind']
  cid: string
  /** As the device that has to leave shows it */
  name: string
}

/** Browsers have no push service; they all call themselves "H5", and a cookie tells them apart. */
const NAMELESS = ['', '0', 'H5']
const COOKIE_SECONDS = 400 * 24 * 3600

function cookieOf({ request, reply }: Visit): string {
  const known = /(?:^|; )installation=([\w-]+)/.exec(request.headers.cookie ?? '')?.[1]
  const installation = known ?? randomBytes(16).toString('base64url')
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
  return open(userId, kind, cid)
}

export function endSession(session: Readonly<Session>): void {
  hangUp(session)
  sessions.remove(session.id)
}

export function endSessionsOf(userId: number): void {
  sessionsOf(userId).forEach(endSession)
}
