import { readJson } from './json'
import { cleanName, MAX_SHORT_TEXT_LENGTH, removeLoneSurrogates } from './untrusted'

/**
 * Parses and validates data from outside by a schema, such as `record({ id, title: text, price: amount })`, from which
 * its type is inferred. Invalid fields get a default value. A record without a required field (`id`, `key`,
 * `amount`) is dropped from its list.
 *
 * Parsing is kept simple for speed, because one response may contain thousands of contacts.
 */
export interface Schema<T = unknown> {
  /** Returns undefined if the value is invalid. */
  parse: (value: unknown) => T | undefined
  /** The field may be missing in a record. */
  isOptional?: true
}
export type Infer<Of extends Schema> = Of extends Schema<infer T> ? T : never

/** Maximum length of notices, descriptions and JSON */
const MAX_LONG_TEXT_LENGTH = 200_000

const createSchema = <T>(parse: Schema<T>['parse']): Schema<T> => ({ parse })
const withDefault = <T>({ parse }: Schema<T>, otherwise: T): Schema<T> => createSchema(value => parse(value) ?? otherwise)

/** Truncates a text without leaving half a character. */
const cut = (text: string, longest: number) => removeLoneSurrogates(text.slice(0, longest))

const toText = (longest: number) => (value: unknown) =>
  typeof value === 'string' || typeof value === 'number' ? cut(String(value), longest) : undefined
const toShortText = toText(MAX_SHORT_TEXT_LENGTH)

const toName = (value: unknown) => {
  const text = toShortText(value)
  return text && cleanName(text)
}

function toNumber(value: unknown): number | undefined {
  const isNumber = typeof value === 'number' || (typeof value === 'string' && value.trim() !== '' && value.length < 30)
  return isNumber && Number.isFinite(Number(value)) ? Number(value) : undefined
}

const DECIMAL = /^-?\d{1,15}(?:\.\d{1,10})?$/

function toAmount(value: unknown): string | undefined {
  const text = typeof value === 'number' ? String(Number(value.toFixed(6))) : typeof value === 'string' ? value.trim() : ''
  return DECIMAL.test(text) ? text : undefined
}

/** A required id, which must be an integer */
export const id = createSchema(value => Number.isSafeInteger(toNumber(value)) ? Number(value) : undefined)
/** A required text, such as an order number */
export const key = createSchema(value => toShortText(value) || undefined)
/** Any short text that is displayed: a name, a title, a street. Without the marks that would reverse the text behind it */
export const name = withDefault(createSchema(toName), '')
/** A short text for the program: a web address, a date, a token; empty when there is none */
export const text = withDefault(createSchema(toShortText), '')
export const longText = withDefault(createSchema(toText(MAX_LONG_TEXT_LENGTH)), '')
export const number = withDefault(createSchema(toNumber), 0)
/** A required number */
export const requiredNumber = createSchema(toNumber)
/** A value that servers send as number or text */
export const scalar: Schema<number | string> = withDefault(createSchema(value => toNumber(value) ?? toShortText(value)), '')
export const flag = withDefault(createSchema(value => [1, '1', true, 'true'].includes(value as number)), false)
/** A required amount of money or points, as exact decimal text */
export const amount = createSchema(toAmount)
/** An amount that may be missing, such as shipping costs; 0 then */
export const amountOrZero = createSchema(value => toAmount(value ?? 0))

/** One of the given values, sent as number or text */
export const oneOf = <const T extends string | number>(values: readonly T[], otherwise: NoInfer<T>): Schema<T> =>
  withDefault(createSchema<T>(value => values.find(one => String(one) === String(value))), otherwise)

export const parse = <Of extends Schema>({ parse }: Of, value: unknown): Infer<Of> | undefined => parse(value) as Infer<Of> | undefined

type Optional<T> = Schema<T> & { isOptional: true }
/** Makes a field optional. */
export const optional = <Of extends Schema>({ parse }: Of): Optional<Infer<Of>> =>
  ({ parse: value => value === null || value === undefined ? undefined : parse(value) as Infer<Of> | undefined, isOptional: true })

/** A list without its invalid elements; empty if missing */
export const list = <Of extends Schema>({ parse }: Of): Schema<Infer<Of>[]> =>
  createSchema(value => Array.isArray(value) ? value.map(parse).filter(one => one !== undefined) as Infer<Of>[] : [])

/** The name and value of every field in an object */
export const objectEntries = <Of extends Schema>({ parse }: Of): Schema<[string, Infer<Of>][]> =>
  createSchema(value => Object.entries(value && typeof value === 'object' ? value : {}).map(([name, one]) => [name, parse(one)]).filter(([, one]) => one !== undefined) as [string, Infer<Of>][])

type Fields = Record<string, Schema>
type InferRecord<Of extends Fields>
  = & { [Name in keyof Of as Of[Name] extends Optional<unknown> ? never : Name]: Infer<Of[Name]> }
    & { [Name in keyof Of as Of[Name] extends Optional<unknown> ? Name : never]?: Infer<Of[Name]> }
type Flatten<T> = { [Name in keyof T]: T[Name] }

/** An object with these fields. `entries` can be spread into another record's definition. */
export function record<Of extends Fields>(entries: Of): Schema<Flatten<InferRecord<Of>>> & { entries: Of } {
  const fields = Object.entries(entries)
  return {
    entries,
    parse(value) {
      if (!value || typeof value !== 'object')
        return undefined
      const whole: Record<string, unknown> = {}
      for (const [name, { parse, isOptional }] of fields) {
        if (isOptional && !(name in value))
          continue
        const found = parse((value as Record<string, unknown>)[name])
        if (found === undefined && !isOptional)
          return undefined
        whole[name] = found
      }
      return whole as Flatten<InferRecord<Of>>
    },
  }
}

/** Uses the first schema that accepts the value. */
export const firstMatching = <Of extends Schema>(all: Of[]): Schema<Infer<Of>> => createSchema((value) => {
  for (const { parse } of all) {
    const found = parse(value)
    if (found !== undefined)
      return found as Infer<Of>
  }
})
/** Any object, whose fields the caller must check */
export const anyRecord = createSchema(value => value !== null && typeof value === 'object' && !Array.isArray(value) ? value as Record<string, unknown> : undefined)

/** JSON text that is parsed by another schema */
export const json = <Of extends Schema>(of: Of): Schema<Infer<Of>> => createSchema(value => value === undefined ? undefined : parse(of, readJson(value)))

/** A longer JSON text isn't parsed: that would block the page. */
const MAX_JSON_LENGTH = 1_000_000

const FIELD_KINDS = {
  name: toName,
  text: toShortText,
  number: toNumber,
  numbers: (value: unknown) => Array.isArray(value) ? value.slice(0, MAX_SHORT_TEXT_LENGTH).map(toNumber).filter(one => one !== undefined) : undefined,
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
