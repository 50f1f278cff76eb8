import type { Stored } from './collection'
import { createHash, randomBytes } from 'node:crypto'
import { now } from '../clock'
import { defineCollection } from './collection'
import { users } from './people'

export interface Session extends Stored {
  userId: number
  /** Hash of the token; only the device has the token itself. */
  tokenHash: string
  /**
   * A user is signed in on one device of each kind. `registration`: a new account's first token, with which the app
   * uploads the avatar before the user signs in. It expires after ten minutes.
   */
  kind: 'phone' | 'desktop' | 'registration'
  /** Id of the installation; on phones, the one of the push service */
  cid: string
  createtime: number
}

const REGISTRATION_MS = 10 * 60_000
/** How long a disabled account can still connect, to receive the notice about it */
const DISABLED_GRACE_MS = 10_000

export const sessions = defineCollection<Session>('sessions')
export const sessionsOf = sessions.index(session => session.userId)
const sessionsByHash = sessions.index(session => session.tokenHash)

const hashToken = (token: string) => createHash('sha256').update(token).digest('base64url')

function isSessionValid({ userId, kind, createtime }: Readonly<Session>): boolean {
  const disabledAt = users.get(userId)?.banned
  const hasExpired = kind === 'registration' && now() - createtime > REGISTRATION_MS
  return !hasExpired && !(disabledAt && now() - disabledAt > DISABLED_GRACE_MS)
}

/** Returns undefined if the session has ended or expired, or its account is disabled. */
export function findValidSessionById(id: number): Readonly<Session> | undefined {
  const session = sessions.get(id)
  return session && isSessionValid(session) ? session : undefined
}

export function findSessionByToken(token: string): Readonly<Session> | undefined {
  const session = sessionsByHash(hashToken(token)).at(0)
  return session && findValidSessionById(session.id)
}

/** Creates a session and returns its token. */
export function issueSessionToken(userId: number, kind: Session['kind'], cid: string): string {
  const token = randomBytes(32).toString('base64url')
  sessions.add({ userId, kind, cid, tokenHash: hashToken(token), createtime: now() })
  return token
}
