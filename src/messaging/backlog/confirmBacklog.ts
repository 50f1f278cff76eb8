import type { SocketPacket } from '@/wire/packet'
import { isRefusal } from '@/api/client'
import { receivedAll } from '@/api/message'
import { nextChance } from '@/frame/nextChance'
import { packetIs } from '@/wire/packets'
import { answerTo, endOfSignIn } from '../lane'
import { confirm, isSettled, markRefused, markSettled } from '../line/acknowledge'
import { accountDisabled } from '../line/forcedSignOut'

/** So many packets are confirmed side by side; who taps something finds a way past them. */
const AT_ONCE = 3
const LONGEST_ANSWER_MS = 60_000
const FIRST_PAUSE_MS = 1000
const LONGEST_PAUSE_MS = 60_000

/** Asks until there is an answer, or its sign-in has ended: the next one would ask for somebody else. Answers whether the server agreed. */
async function insist(ask: () => Promise<unknown>, signIn: AbortSignal): Promise<boolean> {
  for (let pause = FIRST_PAUSE_MS; !signIn.aborted; pause = Math.min(pause * 2, LONGEST_PAUSE_MS)) {
    try {
      await ask()
      return true
    }
    catch (error) {
      if (isRefusal(error))
        return false
    }
    await nextChance(pause)
  }
  return true
}

/** One request spares as many as there are packets. */
const confirmWhole = (until: number, signIn: AbortSignal) => insist(() => answerTo(receivedAll(until), LONGEST_ANSWER_MS), signIn)

/** A backlog without a name can't be confirmed as a whole: what has come since then would be lost with it. Answers those that the server refused. */
async function confirmEach(packets: SocketPacket[], signIn: AbortSignal): Promise<SocketPacket[]> {
  const refused: SocketPacket[] = []
  const left = packets.values()
  await Promise.all(Array.from({ length: AT_ONCE }, async () => {
    for (const packet of left)
      await insist(() => confirm(packet), signIn) || refused.push(packet)
  }))
  return refused
}

/** Confirms packets of a backlog that are stored: as a whole where the server has named it. */
export async function confirmBacklog(packets: SocketPacket[], until: number | undefined): Promise<void> {
  const signIn = endOfSignIn()
  const unsettled = packets.filter(packet => !isSettled(packet))
  markSettled(packets)
  if (until === undefined)
    markRefused(await confirmEach(unsettled, signIn))
  else if (!await confirmWhole(until, signIn))
    markRefused(packets)
  // The confirmation needs the sign-in that this ends.
  if (!signIn.aborted && packets.some(packetIs('accountDisabled')))
    accountDisabled()
}
