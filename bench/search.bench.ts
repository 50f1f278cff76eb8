import type { Measure } from './run'
import { compare } from './compare'
import { inPage } from './inPage'
import { FRAME_MS } from './wholeFrame'

/** Typed letter by letter */
const RARE = ['萤', '萤火', '萤火虫']
const COMMON = ['的', '的一', '100%']
const ROUNDS = 7
/** What a list that answers to each letter may take */
const AT_ONCE_MS = 50

/** Every letter that is typed searches all that was ever written. */
export default function (): Promise<Measure[]> {
  return inPage('bench/searchPage.ts', async (run) => {
    const search = async (words: string[]) => {
      const times = []
      for (const word of words)
        times.push(await compare(ROUNDS, () => run('search', word)))
      return { plain: Math.max(...times.map(({ yardstick }) => yardstick)), slowest: Math.max(...times.map(({ value }) => value)) }
    }
    await run('fill', 2000)
    const few = await search(RARE)
    await run('fill', 200_000)
    const rare = await search(RARE)
    const common = await search(COMMON)
    const missing = await compare(ROUNDS, () => run('searchChat', RARE[2]))
    return [
      { name: 'searching 200,000 messages for a rare word, beside 2,000', value: rare.slowest + FRAME_MS, yardstick: few.slowest + FRAME_MS, limit: 1.3 },
      { name: 'the same, beside a plain look at every text', value: rare.slowest, yardstick: rare.plain, limit: 0.5 },
      { name: 'searching 200,000 messages for the commonest letter, beside what is felt as at once', value: common.slowest, yardstick: AT_ONCE_MS, limit: 1 },
      { name: 'searching a chat of 100,000 messages for a word that it lacks, beside a plain look at every text', ...missing, limit: 0.5 },
    ]
  })
}
