/*
 * Signs in once inside a page, then repeats the catch-up there and reports two ratios from it.
 * Each repetition handles 10,000 messages spread evenly over 100 chats.
 */
import type { CatchUpTimes } from './catchUpPage'
import type { Measure } from './run'
import { withBrowserModule } from './browserModule'
import { measureMedians } from './measureMedians'

/** Measures loading a long backlog after a long absence. */
export default function (): Promise<Measure[]> {
  return withBrowserModule('bench/catchUpPage.ts', async (run) => {
    await run('signIn', 100)
    const measure = () => run<CatchUpTimes>('measureCatchUp', 10_000, 100)
    const caughtUp = await measureMedians(9, async () => {
      const { bare, whole } = await measure()
      return [bare, whole]
    })
    // Repeats the whole catch-up, because each round yields one pair, the yardstick first.
    const answered = await measureMedians(9, async () => {
      const { read, pause } = await measure()
      return [read, pause]
    })
    return [
      { name: 'catching up on 10,000 messages of 100 chats, beside their bare rows', ...caughtUp, limit: 4 },
      { name: 'how long a tap waits meanwhile, beside reading the reply', ...answered, limit: 2 },
    ]
  })
}
