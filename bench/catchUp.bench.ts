import type { Measure } from './run'
import { compare } from './compare'
import { inPage } from './inPage'

/** A tap that is answered later than that feels late. */
const AT_ONCE_MS = 100

/** Somebody comes back after a long time. */
export default function (): Promise<Measure[]> {
  return inPage('bench/catchUpPage.ts', async (run) => {
    await run('signIn', 100)
    const pauses: number[] = []
    const caughtUp = await compare(9, async () => {
      const [bare, value, pause] = await run<[number, number, number]>('measure', 10_000, 100)
      pauses.push(pause); console.log(pause, value)
      return [bare, value]
    })
    return [
      { name: 'catching up on 10,000 messages of 100 chats, beside their bare rows', ...caughtUp, limit: 4 },
      { name: 'the longest wait for an answer to a tap meanwhile', value: Math.max(...pauses), yardstick: AT_ONCE_MS, limit: 1 },
    ]
  })
}
