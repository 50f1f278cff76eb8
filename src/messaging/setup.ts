/*
 * Ties the message connection to the session: starting prepares packet handling before the socket
 * opens, and stopping begins with the connection. The event handlers, registered when the module
 * loads, renew the connection and fetch missed packets.
 */
import { onAppEvent } from '@/frame/appEvents'
import { useUser } from '@/store/user'
import { catchUp } from './backlog/catchUp'
import * as connection from './connection/connection'
import { clearConfirmationMarks } from './connection/packetConfirmation'
import { delayEventPackets, retryUnhandledPackets } from './handling/unhandled'
import { allowPacketHandling, hasSessionEnded, stopPacketHandling } from './queues'
import { clearReceiveQueue } from './receiveQueue'
import { connectSocket } from './socket'

export { catchUp }

const CATCH_UP_DELAY_MS = 500

const logError = (error: unknown) => console.error('channel', error)
/** Fetching missed packets may fail: the next attempt fetches the same ones. */
const ignoreFailure = (error: unknown) => console.debug('catch up', error)

export function startMessaging(): void {
  allowPacketHandling()
  clearConfirmationMarks()
  delayEventPackets()
  retryUnhandledPackets()
  connectSocket().catch(logError)
}

export async function stopMessaging(): Promise<void> {
  // Closed first, so that it adds nothing to the queue that is emptied next.
  connection.closeConnection()
  clearReceiveQueue()
  await stopPacketHandling()
}

onAppEvent('networkBack', connection.reconnect)
onAppEvent('appShow', () => {
  connection.reconnectIfLost()
  retryUnhandledPackets()
  // Token and session are tested after the delay, because the user may sign out during it.
  setTimeout(() => useUser().token && !hasSessionEnded() && catchUp().catch(ignoreFailure), CATCH_UP_DELAY_MS)
})
