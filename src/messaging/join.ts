import { onNews } from '@/frame/news'
import { useUser } from '@/store/user'
import { forgetSettled } from './acknowledge'
import { catchUp } from './catchUp'
import * as connection from './connection'
import { forgetArrived } from './intake'
import { beginSignIn, endSignIn, hasEnded } from './lane'
import { connectSocket } from './socket'
import { fallBehind, takeUpLeft } from './unfinished'

export { catchUp }

const CATCH_UP_AFTER_MS = 500

const report = (error: unknown) => console.error('channel', error)
/** A failed catch-up costs nothing: the next one brings the same packets. */
const missed = (error: unknown) => console.debug('catch up', error)

export function connect(): void {
  beginSignIn()
  forgetSettled()
  fallBehind()
  takeUpLeft()
  connectSocket().catch(report)
}

export async function disconnect(): Promise<void> {
  connection.closeConnection()
  forgetArrived()
  await endSignIn()
}

onNews('networkBack', connection.connectAgain)
onNews('appShow', () => {
  connection.checkConnection()
  takeUpLeft()
  setTimeout(() => useUser().token && !hasEnded() && catchUp().catch(missed), CATCH_UP_AFTER_MS)
})
