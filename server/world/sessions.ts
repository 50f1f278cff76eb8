import type { Stored } from './collection'
import { createHash, randomBytes } from 'node:crypto'
import { now } from '../clock'
import { collection } from './collection'
import { users } from './people'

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

export const sessions = collection<Session>('sessions')
export const sessionsOf = sessions.index(session => session.userId)
const sessionsByHash = sessions.index(session => session.tokenHash)

const hashOf = (token: string) => createHash('sha256').update(token).digest('base64url')

export function isOpen({ userId, kind, createtime }: Readonly<Session>): boolean {
  const banned = users.get(userId)?.banned
  const over = kind === 'registration' && now() - createtime > REGISTRATION_MS
  return !over && !(banned && now() - banned > LAST_WORDS_MS)
}

export function sessionOf(token: string): Readonly<Session> | undefined {
  const session = sessionsByHash(hashOf(token)).at(0)
  return session && isOpen(session) ? session : undefined
}

/** Answers the new session's token. */
export function addSession(userId: number, kind: Session['kind'], cid: string): string {
  const token = randomBytes(32).toString('base64url')
  sessions.add({ userId, kind, cid, tokenHash: hashOf(token), createtime: now() })
  return token
}
