import type { WebSocket } from 'ws'
import { Buffer } from 'node:buffer'
import { readJson } from '@/common/json'

/** So many bytes may be on their way to a device. One that takes nothing in would fill the memory with what others say to it. */
const MOST_ON_WAY = 16 * 1024 * 1024

export function say(socket: WebSocket, heard: object): void {
  if (socket.bufferedAmount > MOST_ON_WAY)
    socket.terminate()
  else
    socket.send(JSON.stringify(heard))
}

/**
 * What one connection may send, in messages; each full kilobyte counts as another one. An app sends its most when it
 * enters a full meeting: a few dozen for each device there. Whoever sends more would keep the server busy, or flood others out.
 */
const MAX_AT_ONCE = 1000
const MAX_PER_SECOND = 100

/** Confirmations that the server waits for. Thousands may read a group's message at the same time. */
const expectedConfirmations = new WeakMap<WebSocket, number>()

/** Lets the device answer a packet without using up its budget. */
export const expectConfirmation = (socket: WebSocket): void =>
  void expectedConfirmations.set(socket, (expectedConfirmations.get(socket) ?? 0) + 1)

function createBudget(socket: WebSocket): (text: string) => boolean {
  let [left, countedAt] = [MAX_AT_ONCE, performance.now()]
  return (text) => {
    const expected = expectedConfirmations.get(socket) ?? 0
    if (expected > 0 && text.length < 1024) {
      expectedConfirmations.set(socket, expected - 1)
      return true
    }
    const time = performance.now()
    left = Math.min(MAX_AT_ONCE, left + (time - countedAt) / 1000 * MAX_PER_SECOND) - 1 - Math.floor(text.length / 1024)
    countedAt = time
    return left >= 0
  }
}

/** The fields that a packet has for all of its receivers, encoded once */
export const encodeShared = (fields: object): Buffer => Buffer.from(JSON.stringify(fields).slice(1))

/** Sends a record in two fragments: the receiver's own fields, then the shared ones. Encoding a long text for each of thousands would block the server. */
export function sayShared(socket: WebSocket, own: object, shared: Buffer): void {
  if (socket.bufferedAmount > MOST_ON_WAY)
    return socket.terminate()
  socket.send(`${JSON.stringify(own).slice(0, -1)},`, { fin: false })
  socket.send(shared)
}

/** An app signs in with its first message. */
const MAX_BEFORE_SIGN_IN = 10

/**
 * Hears one connection until it ends or has been silent for too long. Whatever a stranger says ends this connection at most, never the server.
 * `hear` returns whether the sender has signed in.
 */
export function serveLine<Said extends object>(socket: WebSocket, patienceMs: number, hear: (said: Said) => boolean, leave: () => void): void {
  const silence = setTimeout(() => socket.terminate(), patienceMs)
  const isWithinBudget = createBudget(socket)
  let isSignedIn = false
  let countBefore = 0
  socket.on('message', (data) => {
    const text = String(data)
    if (!isWithinBudget(text) || (!isSignedIn && ++countBefore > MAX_BEFORE_SIGN_IN))
      return socket.terminate()
    silence.refresh()
    try {
      const said = readJson<Said>(text)
      if (said)
        isSignedIn = hear(said)
    }
    catch (error) {
      console.error('channel', error)
      socket.terminate()
    }
  })
  socket.on('close', () => {
    clearTimeout(silence)
    leave()
  })
  socket.on('error', () => socket.terminate())
}
