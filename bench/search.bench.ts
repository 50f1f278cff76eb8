/*
 * Times the app's search in a browser page with few and with many messages, against itself and
 * against a plain scan. Filling replaces all messages, so the small set has to be searched before
 * the large one is created. Both sets hold ten messages with the rare word, so the number of hits
 * stays the same while the number of texts grows.
 */
import type { Measure } from './run'
import { withBrowserModule } from './browserModule'
import { FRAME_MS } from './frameTime'
import { measureMedians } from './measureMedians'

/** A rare word as it is typed: the app searches after each letter. */
const RARE_WORDS = ['萤', '萤火', '萤火虫']
const COMMON_WORDS = ['的', '的一', '100%']
const ROUNDS = 7
/** The time within which a search while typing feels immediate */
const IMMEDIATE_MS = 50

/** Measures the search while typing, which covers all messages. */
export default function (): Promise<Measure[]> {
  return withBrowserModule('bench/searchPage.ts', async (run) => {
    const search = async (words: string[]) => {
      const times = []
      for (const word of words)
        times.push(await measureMedians(ROUNDS, () => run('compareSearchWithFullScan', word)))
      // The two maxima are taken separately, so they can stem from different words.
      return { plain: Math.max(...times.map(({ yardstick }) => yardstick)), slowest: Math.max(...times.map(({ value }) => value)) }
    }
    await run('fillMessages', 2000)
    const few = await search(RARE_WORDS)
    await run('fillMessages', 200_000)
    const rare = await search(RARE_WORDS)
    const common = await search(COMMON_WORDS)
    const missing = await measureMedians(ROUNDS, () => run('compareChatSearchWithFullScan', RARE_WORDS[2]))
    // The frame time on both sides damps tiny values: 3 ms beside 1 ms would otherwise be a ratio
    // of 3.
    return [
      { name: 'searching 200,000 messages for a rare word, beside 2,000', value: rare.slowest + FRAME_MS, yardstick: few.slowest + FRAME_MS, limit: 1.3 },
      { name: 'the same, beside a plain look at every text', value: rare.slowest, yardstick: rare.plain, limit: 0.5 },
      { name: 'searching 200,000 messages for the commonest letter, beside what is felt as at once', value: common.slowest, yardstick: IMMEDIATE_MS, limit: 1 },
      { name: 'searching a chat of 100,000 messages for a word that it lacks, beside a plain look at every text', ...missing, limit: 0.5 },
    ]
  })
}
