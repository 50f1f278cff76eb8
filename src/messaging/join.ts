/*
 * Opens and closes the channel with the user's sign-in, and revives it when the network returns or
 * the app is shown.
 */
import { onNews } from '@/frame/news'
import { useUser } from '@/store/user'
import { catchUp } from './backlog/catchUp'
import { fallBehind, takeUpLeft } from './handling/unfinished'
import { forgetArrived } from './intake'
import { beginSignIn, endSignIn, hasEnded } from './lane'
import { forgetSettled } from './line/acknowledge'
import * as connection from './line/connection'
import { connectSocket } from './socket'

export { catchUp }

const CATCH_UP_AFTER_MS = 500

const report = (error: unknown) => console.error('channel', error)
/** A failed catch-up costs nothing: the next one brings the same packets. */
const missed = (error: unknown) => console.debug('catch up', error)

export function connect(): void {
  beginSignIn()
  forgetSettled()
  // Must come before takeUpLeft, which reads this state: left events then stay unhandled until
  // hasCaughtUp.
  fallBehind()
  takeUpLeft()
  connectSocket().catch(report)
}

export async function disconnect(): Promise<void> {
  connection.closeConnection()
  forgetArrived()
  // Comes last, so that the lanes run empty with no new packets coming in.
  await endSignIn()
}

onNews('networkBack', connection.connectAgain)
onNews('appShow', () => {
  connection.checkConnection()
  takeUpLeft()
  // Checked only when the timer fires, as the user may have signed out meanwhile.
  setTimeout(() => useUser().token && !hasEnded() && catchUp().catch(missed), CATCH_UP_AFTER_MS)
})
