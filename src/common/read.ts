import { LONGEST, plainName, wholeText } from './foreign'
import { readJson } from './json'

/**
 * What comes from outside is read by a description: `record({ id, title: text, price: sum })`. The type of a record
 * follows from its description. A field that holds something else costs that field; a record without what makes it
 * one (an `id`, a `key`, a `sum`) is none, and its list goes on without it.
 *
 * Thousands of friends come in one answer, and a page mustn't stumble over them: a reader is a plain function.
 */
export interface Reader<T = unknown> {
  /** Answers nothing where the value is none of its kind. */
  take: (value: unknown) => T | undefined
  /** A record may lack it. */
  isOptional?: true
}
export type Read<Of extends Reader> = Of extends Reader<infer T> ? T : never

/** Texts that are read at length: notices, descriptions, records */
const LONGEST_TEXT = 200_000

const kind = <T>(take: Reader<T>['take']): Reader<T> => ({ take })
const fallback = <T>({ take }: Reader<T>, otherwise: T): Reader<T> => kind(value => take(value) ?? otherwise)

/** What was cut in the middle of a character ends before it. */
const cut = (text: string, longest: number) => wholeText(text.slice(0, longest))

const toText = (longest: number) => (value: unknown) =>
  typeof value === 'string' || typeof value === 'number' ? cut(String(value), longest) : undefined
const toShortText = toText(LONGEST)

const toName = (value: unknown) => {
  const text = toShortText(value)
  return text && plainName(text)
}

function toNumber(value: unknown): number | undefined {
  const isNumber = typeof value === 'number' || (typeof value === 'string' && value.trim() !== '' && value.length < 30)
  return isNumber && Number.isFinite(Number(value)) ? Number(value) : undefined
}

const DECIMAL = /^-?\d{1,15}(?:\.\d{1,10})?$/

function toSum(value: unknown): string | undefined {
  const text = typeof value === 'number' ? String(Number(value.toFixed(6))) : typeof value === 'string' ? value.trim() : ''
  return DECIMAL.test(text) ? text : undefined
}

/** Names a record among others; without it there is no record. */
export const id = kind(value => Number.isSafeInteger(toNumber(value)) ? Number(value) : undefined)
/** An id that is a text, such as the number of an order */
export const key = kind(value => toShortText(value) || undefined)
/** Any short text that is displayed: a name, a title, a street. Without the marks that would reverse the text behind it */
export const name = fallback(kind(toName), '')
/** A short text for the program: a web address, a date, a token; empty when there is none */
export const text = fallback(kind(toShortText), '')
export const longText = fallback(kind(toText(LONGEST_TEXT)), '')
export const number = fallback(kind(toNumber), 0)
/** The number that was asked for: nothing isn't 0. */
export const count = kind(toNumber)
/** Servers write it as a number or as a text: a time, a version, a position */
export const scalar: Reader<number | string> = fallback(kind(value => toNumber(value) ?? toShortText(value)), '')
export const flag = fallback(kind(value => [1, '1', true, 'true'].includes(value as number)), false)
/** Money or points, to be counted exactly. What has no price can't be shown with one: the record isn't read. */
export const sum = kind(toSum)
/** A part of a price that isn't always there: freight, for one */
export const extraSum = kind(value => toSum(value ?? 0))

/** One of a few values, whether a server writes it as a number or a text */
export const oneOf = <const T extends string | number>(values: readonly T[], otherwise: NoInfer<T>): Reader<T> =>
  fallback(kind<T>(value => values.find(one => String(one) === String(value))), otherwise)

export const read = <Of extends Reader>({ take }: Of, value: unknown): Read<Of> | undefined => take(value) as Read<Of> | undefined

type Optional<T> = Reader<T> & { isOptional: true }
/** May be missing */
export const maybe = <Of extends Reader>({ take }: Of): Optional<Read<Of>> =>
  ({ take: value => value === null || value === undefined ? undefined : take(value) as Read<Of> | undefined, isOptional: true })

/** Drops what can't be read; nothing is an empty list. */
export const list = <Of extends Reader>({ take }: Of): Reader<Read<Of>[]> =>
  kind(value => Array.isArray(value) ? value.map(take).filter(one => one !== undefined) as Read<Of>[] : [])

/** What stands in a record whatever it is called, in its order: names and values */
export const entries = <Of extends Reader>({ take }: Of): Reader<[string, Read<Of>][]> =>
  kind(value => Object.entries(value && typeof value === 'object' ? value : {}).map(([name, one]) => [name, take(one)]).filter(([, one]) => one !== undefined) as [string, Read<Of>][])

type Fields = Record<string, Reader>
type Whole<Of extends Fields>
  = & { [Name in keyof Of as Of[Name] extends Optional<unknown> ? never : Name]: Read<Of[Name]> }
    & { [Name in keyof Of as Of[Name] extends Optional<unknown> ? Name : never]?: Read<Of[Name]> }
type Plain<T> = { [Name in keyof T]: T[Name] }

/** `entries` are for another record that has these fields, too. */
export function record<Of extends Fields>(entries: Of): Reader<Plain<Whole<Of>>> & { entries: Of } {
  const fields = Object.entries(entries)
  return {
    entries,
    take(value) {
      if (!value || typeof value !== 'object')
        return undefined
      const whole: Record<string, unknown> = {}
      for (const [name, { take, isOptional }] of fields) {
        if (isOptional && !(name in value))
          continue
        const found = take((value as Record<string, unknown>)[name])
        if (found === undefined && !isOptional)
          return undefined
        whole[name] = found
      }
      return whole as Plain<Whole<Of>>
    },
  }
}

/** The first of these that fits */
export const either = <Of extends Reader>(all: Of[]): Reader<Read<Of>> => kind((value) => {
  for (const { take } of all) {
    const found = take(value)
    if (found !== undefined)
      return found as Read<Of>
  }
})
/** Whatever record it is: whoever uses it reads its fields. */
export const anyRecord = kind(value => value !== null && typeof value === 'object' && !Array.isArray(value) ? value as Record<string, unknown> : undefined)

/** JSON text that holds what `of` reads */
export const json = <Of extends Reader>(of: Of): Reader<Read<Of>> => kind(value => value === undefined ? undefined : read(of, readJson(value)))

/** A longer JSON text isn't parsed: that would block the page. */
const MAX_JSON_LENGTH = 1_000_000

const FIELD_KINDS = {
  name: toName,
  text: toShortText,
  number: toNumber,
  numbers: (value: unknown) => Array.isArray(value) ? value.slice(0, LONGEST).map(toNumber).filter(one => one !== undefined) : undefined,
  /** A record or a list, or the JSON text of one */
  object: (value: unknown) => readJson<object>(value),
}
type FieldKinds = typeof FIELD_KINDS

/**
 * Reads the content of a message, or other JSON that users wrote: the given fields, each of its kind. A field of another
 * kind is undefined, others are dropped. Returns undefined for a text that is no JSON.
 */
export function readFields<Of extends Record<string, keyof FieldKinds>>(content: unknown, fields: Of): { [Name in keyof Of]?: ReturnType<FieldKinds[Of[Name]]> } | undefined {
  if (typeof content === 'string' && content.length > MAX_JSON_LENGTH)
    return undefined
  const found = readJson<Record<string, unknown>>(content)
  return found && Object.fromEntries(Object.entries(fields).map(([field, kind]) => [field, FIELD_KINDS[kind](found[field])])) as ReturnType<typeof readFields<Of>>
}
