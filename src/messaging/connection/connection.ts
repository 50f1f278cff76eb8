import type { ImSocketOptions } from './client'
import type { ClientMessage } from '@/wire/messageChannel'
import { ImSocketClient } from './client'

let client: ImSocketClient | undefined

/** Opens the app's only message connection; a second one would deliver everything twice. */
export function openConnection(options: ImSocketOptions): ImSocketClient {
  client?.close()
  client = new ImSocketClient(options)
  return client
}

export function closeConnection(): void {
  client?.close()
  client = undefined
}

/** Resolves once the connection has been established, or at once if there is none. */
export const waitForConnection = async () => client?.getState()

export const sendToServer = (message: ClientMessage) => client?.send(message)

/** Reconnects after a change of network. */
export const reconnect = () => client?.reconnect()

/** Checks whether the connection still works, because the app came to the front. */
export const checkConnection = () => client?.checkNow()

/** Tells the server which group call the user is in; an empty tag means none. */
export const sendBufferTag = (tag: string) => client?.sendBufferTag(tag)
