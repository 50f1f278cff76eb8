import type { ImSocketOptions } from './client'
import type { ClientMessage } from '@/wire/messageChannel'
import { ImSocketClient } from './client'

let client: ImSocketClient | undefined

/** Opens the app's only message connection and closes an earlier one; two would deliver everything twice. */
export function openConnection(options: ImSocketOptions): ImSocketClient {
  client?.close()
  client = new ImSocketClient(options)
  return client
}

export function closeConnection(): void {
  client?.close()
  client = undefined
}

/**
 * Resolves when the connection has been established for the first time. Resolves at once if that has happened, even if
 * the connection is lost now, or if none was opened.
 */
export const waitForFirstConnection = async () => client?.getState()

/** Sends a message over the connection. Without a connection, the message is dropped. */
export const sendToServer = (message: ClientMessage) => client?.send(message)

/** Reconnects after a change of network. */
export const reconnect = () => client?.reconnect()

/** Reconnects if the connection is lost. Called when the app comes to the front. */
export const reconnectIfLost = () => client?.reconnectIfLost()

/** Tells the server which group call the user is in; an empty tag means none. */
export const sendBufferTag = (tag: string) => client?.sendBufferTag(tag)
