import type { GenericSchema, InferOutput } from 'valibot'
import { fallback, object, optional, pipe, rawTransform, safeParse, transform, union, unknown } from 'valibot'
import { readJson } from './json'

/**
 * What comes from outside is read by a description: `record({ id, title: text, price: sum })`. The type of a record
 * follows from its description. A field that holds something else costs that field; a record without what makes it
 * one (an `id`, a `key`, a `sum`) is none, and its list goes on without it.
 */
export type Reader<T = unknown> = GenericSchema<unknown, T>
export type Read<Of extends Reader> = InferOutput<Of>

/** No name, title or address that means well is longer. */
const LONGEST = 2000
/** Texts that are read at length: notices, descriptions, records */
const LONGEST_TEXT = 200_000
const HALF_CHARACTERS = /\p{Surrogate}/gu

/** A reader of a kind of value; where `convert` answers nothing, there is none. */
const kind = <T>(convert: (value: unknown) => T | undefined): Reader<T> => pipe(unknown(), rawTransform(({ dataset, addIssue, NEVER }) => {
  const found = convert(dataset.value)
  if (found !== undefined)
    return found
  addIssue()
  return NEVER
}))

/** What was cut in the middle of a character ends before it. */
const cut = (text: string, longest: number) => text.slice(0, longest).replace(HALF_CHARACTERS, '')

const toText = (longest: number) => (value: unknown) =>
  typeof value === 'string' || typeof value === 'number' ? cut(String(value), longest) : undefined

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
export const key = kind(value => toText(LONGEST)(value) || undefined)
/** A name, a title, an address; empty when there is none */
export const text = fallback(kind(toText(LONGEST)), '')
export const longText = fallback(kind(toText(LONGEST_TEXT)), '')
export const number = fallback(kind(toNumber), 0)
/** The number that was asked for: nothing isn't 0. */
export const count = kind(toNumber)
/** Servers write it as a number or as a text: a time, a version, a position */
export const scalar: Reader<number | string> = fallback(kind(value => toNumber(value) ?? toText(LONGEST)(value)), '')
export const flag = fallback(kind(value => [1, '1', true, 'true'].includes(value as number)), false)
/** Money or points, to be counted exactly. What has no price can't be shown with one: the record isn't read. */
export const sum = kind(toSum)
/** A part of a price that isn't always there: freight, for one */
export const extraSum = optional(kind(value => toSum(value ?? 0)), 0)

/** One of a few values, whether a server writes it as a number or a text */
export const oneOf = <const T extends string | number>(values: readonly T[], otherwise: NoInfer<T>): Reader<T> =>
  fallback(kind(value => values.find(one => String(one) === String(value))), otherwise as never) as Reader<T>

export function read<Of extends Reader>(of: Of, value: unknown): Read<Of> | undefined {
  const { success, output } = safeParse(of, value)
  return success ? output as Read<Of> : undefined
}

/** May be missing */
export const maybe = <Of extends Reader>(of: Of) => optional(pipe(unknown(), transform(value => value === null ? undefined : read(of, value))))

/** Drops what can't be read; nothing is an empty list. */
export const list = <Of extends Reader>(of: Of): Reader<Read<Of>[]> =>
  fallback(kind(value => Array.isArray(value) ? value.map(one => read(of, one)).filter(one => one !== undefined) : undefined), [] as never) as Reader<Read<Of>[]>

/** What stands in a record whatever it is called, in its order: names and values */
export const entries = <Of extends Reader>(of: Of): Reader<[string, Read<Of>][]> =>
  fallback(kind(value => value && typeof value === 'object'
    ? Object.entries(value).map(([name, one]): [string, Read<Of> | undefined] => [name, read(of, one)]).filter((entry): entry is [string, Read<Of>] => entry[1] !== undefined)
    : undefined), [] as never) as Reader<[string, Read<Of>][]>

export const record = object
/** The first of these that fits */
export const either = union
/** Whatever record it is: whoever uses it reads its fields. */
export const anyRecord = kind(value => value !== null && typeof value === 'object' && !Array.isArray(value) ? value as Record<string, unknown> : undefined)

/** JSON text that holds what `of` reads */
export const json = <Of extends Reader>(of: Of): Reader<Read<Of>> => kind(value => read(of, readJson(value)))
