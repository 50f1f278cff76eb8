import type { Buffer } from 'node:buffer'
import type { WebSocket } from 'ws'
import type { Packet } from '../world/messages'
import type { Session } from '../world/sessions'
import type { ClientMessage } from '@/wire/messageChannel'
import { BIND_ACCEPTED, BIND_REFUSED } from '@/wire/messageChannel'
import { packetKindOf } from '@/wire/packets'
import { findSession } from '../world/sessions'
import { confirmPacket, urgentPackets } from './mailboxes'
import { expectConfirmation, sendJson, sendJsonWithShared, serveConnection } from './serveConnection'

/** The app sends a heartbeat every 30 seconds, but less often in the background. */
const TIMEOUT_MS = 120_000

interface Connection {
  session: Readonly<Session>
  socket: WebSocket
  /** The tag of the group call that the user is in */
  tag: string
}

/** The open connections by session id: at most one for each device */
const connections = new Map<number, Connection>()

/** Logs a failure instead of throwing, so that other devices still get their packets. */
function trySend(socket: WebSocket, message: object, shared?: Buffer): void {
  try {
    shared ? sendJsonWithShared(socket, message, shared) : sendJson(socket, message)
  }
  catch (error) {
    console.error('channel', error)
  }
}

/** Sends a packet to a device if it is connected. `shared`: encoded fields that are the same for all receivers. */
export function sendToSession({ id }: Readonly<Session>, packet: Partial<Packet>, shared?: Buffer): void {
  const line = connections.get(id)
  if (!line)
    return
  if (packetKindOf(packet)?.confirmedBy === 'channel')
    expectConfirmation(line.socket)
  trySend(line.socket, packet, shared)
}

/** Whether a device of the user reports being in this group call. After a restart the app is no longer in it. */
export const isInGroupCall = (userId: number, tag: string): boolean => [...connections.values()].some(line => line.session.userId === userId && line.tag === tag)

export function closeSocket({ id }: Readonly<Session>): void {
  connections.get(id)?.socket.close()
  connections.delete(id)
}

function bindSession(socket: WebSocket, token: string): Connection | undefined {
  const session = findSession(token)
  trySend(socket, { key: 'client_bind', code: session ? BIND_ACCEPTED : BIND_REFUSED })
  if (!session) {
    socket.close()
    return undefined
  }
  closeSocket(session)
  const line = { session, socket, tag: '' }
  connections.set(session.id, line)
  urgentPackets(session).forEach(packet => trySend(socket, packet))
  return line
}

function handleMessage(line: Connection, said: ClientMessage): void {
  if (said.say === 'got')
    confirmPacket(line.session, String(said.action), Number(said.id))
  else if (said.say === 'tag')
    line.tag = String(said.tag)
}

/** Serves one connection of the message channel. */
export function serveChannel(socket: WebSocket): void {
  let line: Connection | undefined
  serveConnection<ClientMessage>(socket, TIMEOUT_MS, (said) => {
    if (said.say === 'bind' && !line)
      line = bindSession(socket, String(said.token))
    else if (said.say === 'beat')
      trySend(socket, { beat: true })
    else if (line)
      handleMessage(line, said)
    return !!line
  }, () => {
    if (line && connections.get(line.session.id) === line)
      connections.delete(line.session.id)
  })
}
