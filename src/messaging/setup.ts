import { onAppEvent } from '@/frame/appEvents'
import { useUser } from '@/store/user'
import { catchUp } from './backlog/catchUp'
import { clearConfirmed } from './connection/acknowledge'
import * as connection from './connection/connection'
import { markCatchingUp, retryUnhandled } from './handling/unhandled'
import { hasSessionEnded, startPacketHandling, stopPacketHandling } from './queues'
import { clearReceived } from './receiveQueue'
import { connectSocket } from './socket'

export { catchUp }

const CATCH_UP_AFTER_MS = 500

const report = (error: unknown) => console.error('channel', error)
/** A failed catch-up is harmless: the next one fetches the same packets. */
const ignoreFailure = (error: unknown) => console.debug('catch up', error)

export function connect(): void {
  startPacketHandling()
  clearConfirmed()
  markCatchingUp()
  retryUnhandled()
  connectSocket().catch(report)
}

export async function disconnect(): Promise<void> {
  connection.closeConnection()
  clearReceived()
  await stopPacketHandling()
}

onAppEvent('networkBack', connection.reconnect)
onAppEvent('appShow', () => {
  connection.checkConnection()
  retryUnhandled()
  setTimeout(() => useUser().token && !hasSessionEnded() && catchUp().catch(ignoreFailure), CATCH_UP_AFTER_MS)
})
