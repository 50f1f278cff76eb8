import type { ImSocketOptions } from './client'
import type { Said } from '@/wire/channel'
import { ImSocketClient } from './client'

let client: ImSocketClient | undefined

/** The app has one connection: a second would deliver everything twice. */
export function openConnection(options: ImSocketOptions): ImSocketClient {
  client?.close()
  client = new ImSocketClient(options)
  return client
}

export function closeConnection(): void {
  client?.close()
  client = undefined
}

/** Resolves when the channel has stood once, or at once when there is none. */
export const firstConnection = async () => client?.getState()

export const say = (said: Said) => client?.say(said)

/** A connection of the former network hears nothing any more. */
export const connectAgain = () => client?.reopen()

/** Somebody is looking: finds out whether the connection still stands. */
export const checkConnection = () => client?.wake()

/** Tells the server which group call the user is in; empty when there is none. */
export const sendBufferTag = (tag: string) => client?.sendBufferTag(tag)
