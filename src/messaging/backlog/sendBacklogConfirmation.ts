import type { SocketPacket } from '@/wire/packet'
import { isRefusal } from '@/api/client'
import { receivedAll } from '@/api/message'
import { waitForRetryDelayOrNetwork } from '@/frame/waitForRetryDelayOrNetwork'
import { isPacketConfirmed, markPacketsConfirmed, sendPacketConfirmation, unmarkPacketsConfirmed } from '../connection/packetConfirmation'
import { getSessionSignal, withTimeoutOrSignOut } from '../queues'

/** Parallel requests for confirmations; few, so that the user's own requests aren't slowed down */
const MAX_PARALLEL = 3
const TIMEOUT_MS = 60_000
const INITIAL_RETRY_DELAY_MS = 1000
const MAX_RETRY_DELAY_MS = 60_000

/** Repeats a request until the server has answered or the user has signed out. Returns false if the server refused. */
async function retryUntilAnswered(sendRequest: () => Promise<unknown>, signal: AbortSignal): Promise<boolean> {
  for (let delay = INITIAL_RETRY_DELAY_MS; !signal.aborted; delay = Math.min(delay * 2, MAX_RETRY_DELAY_MS)) {
    try {
      await sendRequest()
      return true
    }
    catch (error) {
      if (isRefusal(error))
        return false
    }
    await waitForRetryDelayOrNetwork(delay)
  }
  return true
}

/** Confirms all packets up to the id `until` with one request. Returns false if the server refused. */
const confirmUntil = (until: number, signal: AbortSignal) => retryUntilAnswered(() => withTimeoutOrSignOut(receivedAll(until), TIMEOUT_MS), signal)

/**
 * Confirms packets one by one, for a backlog without an `until`: confirming everything at once would include packets
 * that have arrived since. Returns the refused ones.
 */
async function confirmEach(packets: SocketPacket[], signal: AbortSignal): Promise<SocketPacket[]> {
  const refused: SocketPacket[] = []
  const remainingPackets = packets.values()
  await Promise.all(Array.from({ length: MAX_PARALLEL }, async () => {
    for (const packet of remainingPackets)
      await retryUntilAnswered(() => sendPacketConfirmation(packet), signal) || refused.push(packet)
  }))
  return refused
}

/** Confirms the packets of a backlog to the server, all at once if the backlog has an `until`. */
export async function sendBacklogConfirmation(packets: SocketPacket[], until: number | undefined): Promise<void> {
  const signal = getSessionSignal()
  const unconfirmed = packets.filter(packet => !isPacketConfirmed(packet))
  markPacketsConfirmed(packets)
  if (until === undefined)
    unmarkPacketsConfirmed(await confirmEach(unconfirmed, signal))
  else if (!await confirmUntil(until, signal))
    unmarkPacketsConfirmed(packets)
}
