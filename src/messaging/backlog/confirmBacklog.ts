import type { SocketPacket } from '@/wire/packet'
import { isRefusal } from '@/api/client'
import { receivedAll } from '@/api/message'
import { waitForNetworkOrTimeout } from '@/frame/waitForNetwork'
import { createPacketMatcher } from '@/wire/packets'
import { isConfirmed, markConfirmed, sendPacketConfirmation, unmarkConfirmed } from '../connection/acknowledge'
import { signOutDisabledAccount } from '../connection/forcedSignOut'
import { sessionSignal, withTimeout } from '../queues'

/** Parallel confirmations; few, so that the user's own requests aren't slowed down */
const MAX_PARALLEL = 3
const TIMEOUT_MS = 60_000
const INITIAL_RETRY_DELAY_MS = 1000
const MAX_RETRY_DELAY_MS = 60_000

/** Repeats a request until the server has answered or the user has signed out. Returns whether the server agreed. */
async function retryUntilAnswered(sendRequest: () => Promise<unknown>, signIn: AbortSignal): Promise<boolean> {
  for (let delay = INITIAL_RETRY_DELAY_MS; !signIn.aborted; delay = Math.min(delay * 2, MAX_RETRY_DELAY_MS)) {
    try {
      await sendRequest()
      return true
    }
    catch (error) {
      if (isRefusal(error))
        return false
    }
    await waitForNetworkOrTimeout(delay)
  }
  return true
}

/** Confirms all packets up to the id `until` with one request. */
const confirmUntil = (until: number, signIn: AbortSignal) => retryUntilAnswered(() => withTimeout(receivedAll(until), TIMEOUT_MS), signIn)

/**
 * Without an `until`, each packet needs its own confirmation: confirming everything would include packets that have
 * arrived since. Returns the refused ones.
 */
async function confirmEach(packets: SocketPacket[], signIn: AbortSignal): Promise<SocketPacket[]> {
  const refused: SocketPacket[] = []
  const left = packets.values()
  await Promise.all(Array.from({ length: MAX_PARALLEL }, async () => {
    for (const packet of left)
      await retryUntilAnswered(() => sendPacketConfirmation(packet), signIn) || refused.push(packet)
  }))
  return refused
}

/** Confirms stored backlog packets to the server, all at once if the backlog has an `until`. */
export async function confirmBacklog(packets: SocketPacket[], until: number | undefined): Promise<void> {
  const signIn = sessionSignal()
  const unconfirmed = packets.filter(packet => !isConfirmed(packet))
  markConfirmed(packets)
  if (until === undefined)
    unmarkConfirmed(await confirmEach(unconfirmed, signIn))
  else if (!await confirmUntil(until, signIn))
    unmarkConfirmed(packets)
  // Handled last, because it signs the user out and the confirmation needs the sign-in.
  if (!signIn.aborted && packets.some(createPacketMatcher('accountDisabled')))
    signOutDisabledAccount()
}
