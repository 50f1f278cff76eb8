import type { WebSocket } from 'ws'
import { Buffer } from 'node:buffer'
import { tryParseJson } from '@/common/json'

/**
 * Maximum number of unsent bytes for one device. A device that stops reading would otherwise fill the server's memory.
 */
const MAX_BUFFERED_BYTES = 16 * 1024 * 1024

export function sendJson(socket: WebSocket, message: object): void {
  if (socket.bufferedAmount > MAX_BUFFERED_BYTES)
    socket.terminate()
  else
    socket.send(JSON.stringify(message))
}

/**
 * How many messages a connection may send at once, and per second after that; each full kilobyte counts as another one.
 * The app sends most on joining a full meeting: a few dozen for each participant. The limits keep a client from
 * blocking the server or flooding others.
 */
const MAX_MESSAGES_AT_ONCE = 1000
const MAX_MESSAGES_PER_SECOND = 100

/**
 * How many packets each device has yet to confirm. These confirmations don't count towards its message limit: when
 * thousands read a message in a group, its author's device must confirm thousands of notices.
 */
const expectedConfirmations = new WeakMap<WebSocket, number>()

/** Lets a device confirm one more packet without counting that towards its message limit. */
export const exemptNextConfirmationFromLimit = (socket: WebSocket): void =>
  void expectedConfirmations.set(socket, (expectedConfirmations.get(socket) ?? 0) + 1)

function createMessageLimiter(socket: WebSocket): (text: string) => boolean {
  let [left, countedAt] = [MAX_MESSAGES_AT_ONCE, performance.now()]
  return (text) => {
    const expected = expectedConfirmations.get(socket) ?? 0
    if (expected > 0 && text.length < 1024) {
      expectedConfirmations.set(socket, expected - 1)
      return true
    }
    const time = performance.now()
    left = Math.min(MAX_MESSAGES_AT_ONCE, left + (time - countedAt) / 1000 * MAX_MESSAGES_PER_SECOND) - 1 - Math.floor(text.length / 1024)
    countedAt = time
    return left >= 0
  }
}

/** Encodes the fields that are the same for all receivers, for `sendJsonWithPreencodedFields`. */
export const encodeSharedFields = (fields: object): Buffer => Buffer.from(JSON.stringify(fields).slice(1))

/**
 * Sends a JSON object in two fragments: the receiver's own fields, then the shared ones. Encoding a long text again for
 * each of thousands of receivers would block the server.
 */
export function sendJsonWithPreencodedFields(socket: WebSocket, own: object, shared: Buffer): void {
  if (socket.bufferedAmount > MAX_BUFFERED_BYTES)
    return socket.terminate()
  socket.send(`${JSON.stringify(own).slice(0, -1)},`, { fin: false })
  socket.send(shared)
}

/** Maximum number of messages before signing in. The app signs in with its first message. */
const MAX_BEFORE_SIGN_IN = 10

/**
 * Handles the messages of one connection until it closes or sends nothing for `timeoutMs`. An invalid message closes
 * only this connection and never crashes the server. `handleMessage` returns whether the sender has signed in.
 */
export function receiveJsonMessages<Message extends object>(socket: WebSocket, timeoutMs: number, handleMessage: (message: Message) => boolean, onClose: () => void): void {
  const timeout = setTimeout(() => socket.terminate(), timeoutMs)
  const isWithinLimit = createMessageLimiter(socket)
  let isSignedIn = false
  let countBeforeSignIn = 0
  socket.on('message', (data) => {
    const text = String(data)
    if (!isWithinLimit(text) || (!isSignedIn && ++countBeforeSignIn > MAX_BEFORE_SIGN_IN))
      return socket.terminate()
    timeout.refresh()
    try {
      const message = tryParseJson<Message>(text)
      if (message)
        isSignedIn = handleMessage(message)
    }
    catch (error) {
      console.error('channel', error)
      socket.terminate()
    }
  })
  socket.on('close', () => {
    clearTimeout(timeout)
    onClose()
  })
  socket.on('error', () => socket.terminate())
}
