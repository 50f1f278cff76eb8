/** A text on a journal line of its own. Records in the journal contain only its id. */
export interface LongText {
  id: number
  text: string
}

/**
 * The path to a field whose long text is on another journal line. In the record itself, the field has the text's id.
 */
export type FieldPath = string[]

/** Stands in place of a collection's name on journal lines that contain a long text. */
export const TEXTS_NAME = ''

const MIN_LENGTH = 1000

interface Extracted { places: FieldPath[], fresh: LongText[] }

const isRecord = (value: unknown): value is object => typeof value === 'object' && value !== null && !Array.isArray(value)

/**
 * Stores each long text in the journal only once, however many records contain it, such as a message in thousands of
 * mailboxes. After a restart these records share the text in memory, too.
 */
export class SharedTexts {
  private readonly idsByText = new Map<string, number>()

  /**
   * Replaces the long texts of a record by ids. Returns the paths of their fields, and in `fresh` the texts that the
   * journal doesn't contain yet. Looks one level into nested objects, such as a packet.
   */
  extract<T extends object>(whole: T): { record: T, places: readonly FieldPath[], fresh: readonly LongText[] } {
    const found: Extracted = { places: [], fresh: [] }
    return { record: this.replaceTexts(whole, found, []) as T, ...found }
  }

  private replaceTexts(one: object, found: Extracted, path: FieldPath): object {
    let copy: Record<string, unknown> | undefined
    // `for…in` for speed: every change in the world passes through here.
    for (const name in one) {
      const value = (one as Record<string, unknown>)[name]
      if (typeof value === 'string' && value.length > MIN_LENGTH) {
        (copy ??= { ...one })[name] = this.idOf(value, found)
        found.places.push([...path, name])
      }
      else if (!path.length && isRecord(value)) {
        const replaced = this.replaceTexts(value, found, [name])
        if (replaced !== value)
          (copy ??= { ...one })[name] = replaced
      }
    }
    return copy ?? one
  }

  private idOf(text: string, { fresh }: Extracted): number {
    const existingId = this.idsByText.get(text)
    if (existingId)
      return existingId
    const id = this.idsByText.size + 1
    this.idsByText.set(text, id)
    fresh.push({ id, text })
    return id
  }
}

/** Replaces the ids in a record from the journal by their long texts again: the reverse of `extract`. */
export function inlineLongTexts<T>(record: T, places: readonly FieldPath[], texts: Map<number, string>): T {
  for (const place of places) {
    const holder = place.slice(0, -1).reduce((one, name) => one[name], record as any)
    holder[place.at(-1)!] = texts.get(holder[place.at(-1)!])
  }
  return record
}
