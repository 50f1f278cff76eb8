import { uniqueName } from '@/common/ids'
import { getItem, setItem } from '@/store/cache'

declare module '@/store/cache' {
  interface Stored {
    /** Requests that may have been carried out though no answer came */
    unanswered: Record<string, Asked[]>
  }
}

interface Asked {
  number: string
  at: number
  /** Still under way in this run of the app */
  by: string
}

/** Asked again later, it is meant anew. */
const SAME_FOR_MS = 10 * 60_000
const NOBODY = ''
const run = uniqueName()

/** Tells contents apart; the content itself needn't be kept. */
function digest(text: string): string {
  let [one, other] = [0xDEADBEEF, 0x41C6CE57]
  for (let at = 0; at < text.length; at++) {
    const code = text.charCodeAt(at)
    one = Math.imul(one ^ code, 2654435761)
    other = Math.imul(other ^ code, 1597334677)
  }
  return (one >>> 0).toString(36) + (other >>> 0).toString(36) + text.length.toString(36)
}

function change(key: string, work: (asked: Asked[]) => Asked[]): void {
  const now = Date.now()
  const all = Object.entries({ [key]: [], ...getItem('unanswered') })
    .map(([one, asked]) => [one, (one === key ? work(asked) : asked).filter(({ at }) => Math.abs(now - at) < SAME_FOR_MS)] as const)
    .filter(([, asked]) => asked.length)
  setItem('unanswered', Object.fromEntries(all))
}

/**
 * Answers get lost. A request that changes something has a number; asked again with the same content after no answer
 * came, it carries the same one, so that the server can tell that it was done. Two that are under way at once are two.
 * One that is meant `anew` each time only learns that there was an earlier one.
 */
export function numberFor(content: string, anew = false) {
  const key = digest(content)
  let isRepeated = false
  const own: Asked = { number: uniqueName(), at: Date.now(), by: run }
  change(key, (asked) => {
    const lost = asked.find(({ by }) => by !== run)
    isRepeated = !!lost
    if (lost && !anew) {
      own.number = lost.number
      own.at = lost.at
    }
    return [...asked.filter(one => one !== lost), own]
  })
  const others = (asked: Asked[]) => asked.filter(({ number }) => number !== own.number)
  return {
    number: own.number,
    isRepeated,
    answered: () => change(key, others),
    lost: () => change(key, asked => [...others(asked), { ...own, by: NOBODY }]),
  }
}
