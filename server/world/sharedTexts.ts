/**
 * A long text stands in the journal once, however many records hold it: a message lies in the mailbox of everybody who
 * gets it. After a start they share it in memory, too.
 */
export interface LongText {
  id: number
  text: string
}

/** Where a long text belongs in its record: there stands its number. */
export type Place = string[]

/** What the journal calls these texts */
export const TEXTS = ''

const LONG = 1000

interface Found { places: Place[], fresh: LongText[] }

const isRecord = (value: unknown): value is object => typeof value === 'object' && value !== null && !Array.isArray(value)

export class SharedTexts {
  private readonly numbers = new Map<string, number>()

  /** The record with numbers for its long texts, and those that are new. Looks into what it holds, such as a packet, but no deeper. */
  takeOut<T extends object>(whole: T): { record: T, places: readonly Place[], fresh: readonly LongText[] } {
    const found: Found = { places: [], fresh: [] }
    return { record: this.lighten(whole, found, []) as T, ...found }
  }

  private lighten(one: object, found: Found, way: Place): object {
    let light: Record<string, unknown> | undefined
    // Every change comes by here: this is the quickest way through a record.
    for (const name in one) {
      const value = (one as Record<string, unknown>)[name]
      if (typeof value === 'string' && value.length > LONG) {
        (light ??= { ...one })[name] = this.numberOf(value, found)
        found.places.push([...way, name])
      }
      else if (!way.length && isRecord(value)) {
        const kept = this.lighten(value, found, [name])
        if (kept !== value)
          (light ??= { ...one })[name] = kept
      }
    }
    return light ?? one
  }

  private numberOf(text: string, { fresh }: Found): number {
    const known = this.numbers.get(text)
    if (known)
      return known
    const id = this.numbers.size + 1
    this.numbers.set(text, id)
    fresh.push({ id, text })
    return id
  }
}

export function putBack<T>(record: T, places: readonly Place[], texts: Map<number, string>): T {
  for (const place of places) {
    const holder = place.slice(0, -1).reduce((one, name) => one[name], record as any)
    holder[place.at(-1)!] = texts.get(holder[place.at(-1)!])
  }
  return record
}
