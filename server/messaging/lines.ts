import type { Buffer } from 'node:buffer'
import type { WebSocket } from 'ws'
import type { Packet } from '../world/messages'
import type { Session } from '../world/sessions'
import type { Said } from '@/wire/channel'
import { BOUND, REFUSED } from '@/wire/channel'
import { kindOf } from '@/wire/packets'
import { sessionOf } from '../world/sessions'
import { confirm, urgent } from './queues'
import { expectConfirmation, say, sayShared, serveLine } from './serveLine'

/** An app that is there says so every half minute; one in the back has slower clocks. */
const SILENCE_MS = 120_000

interface Line {
  session: Readonly<Session>
  socket: WebSocket
  /** The group call that the user is in */
  tag: string
}

/** The open connections, one a device at most */
const lines = new Map<number, Line>()

/** What can't be written keeps nothing else from being sent. */
function tell(socket: WebSocket, heard: object, shared?: Buffer): void {
  try {
    shared ? sayShared(socket, heard, shared) : say(socket, heard)
  }
  catch (error) {
    console.error('channel', error)
  }
}

/** Sends a packet to a device that is there, or the rest of one whose other fields many receive. */
export function send({ id }: Readonly<Session>, packet: Partial<Packet>, shared?: Buffer): void {
  const line = lines.get(id)
  if (!line)
    return
  if (kindOf(packet)?.confirmedBy === 'channel')
    expectConfirmation(line.socket)
  tell(line.socket, packet, shared)
}

/** Whether a device of the user says that it is in this group call: an app that has started anew knows nothing of it. */
export const isInCall = (userId: number, tag: string): boolean => [...lines.values()].some(line => line.session.userId === userId && line.tag === tag)

export function hangUp({ id }: Readonly<Session>): void {
  lines.get(id)?.socket.close()
  lines.delete(id)
}

function bind(socket: WebSocket, token: string): Line | undefined {
  const session = sessionOf(token)
  tell(socket, { key: 'client_bind', code: session ? BOUND : REFUSED })
  if (!session) {
    socket.close()
    return undefined
  }
  hangUp(session)
  const line = { session, socket, tag: '' }
  lines.set(session.id, line)
  urgent(session).forEach(packet => tell(socket, packet))
  return line
}

function listen(line: Line, said: Said): void {
  if (said.say === 'got')
    confirm(line.session, String(said.action), Number(said.id))
  else if (said.say === 'tag')
    line.tag = String(said.tag)
}

/** Serves one connection of the channel. */
export function answer(socket: WebSocket): void {
  let line: Line | undefined
  serveLine<Said>(socket, SILENCE_MS, (said) => {
    if (said.say === 'bind' && !line)
      line = bind(socket, String(said.token))
    else if (said.say === 'beat')
      tell(socket, { beat: true })
    else if (line)
      listen(line, said)
    return !!line
  }, () => {
    if (line && lines.get(line.session.id) === line)
      lines.delete(line.session.id)
  })
}
