import type { Buffer } from 'node:buffer'
import type { WebSocket } from 'ws'
import type { Packet } from '../world/messages'
import type { Session } from '../world/sessions'
import type { ClientMessage } from '@/wire/messageChannel'
import { BIND_ACCEPTED, BIND_REFUSED } from '@/wire/messageChannel'
import { packetDefinitionOf } from '@/wire/packets'
import { findSessionByToken } from '../world/sessions'
import { exemptNextConfirmationFromLimit, receiveJsonMessages, sendJson, sendJsonWithPreencodedFields } from './jsonSocket'
import { collectUrgentPackets, confirmPacket } from './mailboxes'

/**
 * After this time without a message, a connection is closed. The app sends a heartbeat every 30 seconds, but less often
 * in the background.
 */
const TIMEOUT_MS = 120_000

interface Connection {
  session: Readonly<Session>
  socket: WebSocket
  /** The tag of the group call that the user is in, as reported by this device; empty outside a group call */
  tag: string
}

/** The open connections by session id: at most one for each device */
const connections = new Map<number, Connection>()

/** Sends a message to a device. Logs a failure instead of throwing, so that other devices still get their packets. */
function trySend(socket: WebSocket, message: object, shared?: Buffer): void {
  try {
    shared ? sendJsonWithPreencodedFields(socket, message, shared) : sendJson(socket, message)
  }
  catch (error) {
    console.error('channel', error)
  }
}

/**
 * Sends a packet to a session's device if it is connected. `shared`: encoded fields that are the same for all
 * receivers.
 */
export function sendToSession({ id }: Readonly<Session>, packet: Partial<Packet>, shared?: Buffer): void {
  const connection = connections.get(id)
  if (!connection)
    return
  if (packetDefinitionOf(packet)?.confirmedBy === 'channel')
    exemptNextConfirmationFromLimit(connection.socket)
  trySend(connection.socket, packet, shared)
}

/**
 * Whether a connected device of the user reports being in this group call. An app that has crashed and restarted
 * doesn't.
 */
export const hasDeviceInGroupCall = (userId: number, tag: string): boolean => [...connections.values()].some(connection => connection.session.userId === userId && connection.tag === tag)

export function closeChannelSocket({ id }: Readonly<Session>): void {
  connections.get(id)?.socket.close()
  connections.delete(id)
}

function bindSession(socket: WebSocket, token: string): Connection | undefined {
  const session = findSessionByToken(token)
  trySend(socket, { key: 'client_bind', code: session ? BIND_ACCEPTED : BIND_REFUSED })
  if (!session) {
    socket.close()
    return undefined
  }
  closeChannelSocket(session)
  const connection = { session, socket, tag: '' }
  connections.set(session.id, connection)
  collectUrgentPackets(session).forEach(packet => trySend(socket, packet))
  return connection
}

function handleMessage(connection: Connection, message: ClientMessage): void {
  if (message.say === 'got')
    confirmPacket(connection.session, String(message.action), Number(message.id))
  else if (message.say === 'tag')
    connection.tag = String(message.tag)
}

/**
 * Serves a device's connection to the message channel: signs it in by its token, answers heartbeats, and handles
 * confirmed packets.
 */
export function serveChannelSocket(socket: WebSocket): void {
  let connection: Connection | undefined
  receiveJsonMessages<ClientMessage>(socket, TIMEOUT_MS, (message) => {
    if (message.say === 'bind' && !connection)
      connection = bindSession(socket, String(message.token))
    else if (message.say === 'beat')
      trySend(socket, { beat: true })
    else if (connection)
      handleMessage(connection, message)
    return !!connection
  }, () => {
    if (connection && connections.get(connection.session.id) === connection)
      connections.delete(connection.session.id)
  })
}
