import type { Measure } from './run'
import { withBrowserModule } from './browserModule'
import { measureMedians } from './measureMedians'

/** Measures the browser's database. */
export default function (): Promise<Measure[]> {
  return withBrowserModule('bench/storePage.ts', async (run) => {
    await run('signIn')
    const stored = await measureMedians(9, () => run('measureStoringMessages', 10_000, 100))
    await run('fillShortAndLongChat', 30, 100_000)
    const history = await measureMedians(31, () => run('readPages'))
    const value = await run<number>('countChatListQueries', 5000)
    const yardstick = await run<number>('countChatListQueries', 20)
    return [
      { name: 'storing 10,000 messages of 100 chats, beside their bare rows', ...stored, limit: 3 },
      { name: 'a page of a chat with 100,000 messages, beside one with 30', ...history, limit: 1.5 },
      { name: 'the list of 5,000 chats, beside that of 20', value, yardstick, limit: 1, unit: 'queries' },
    ]
  })
}
