import { tryParseJson } from './json'
import { MAX_SHORT_TEXT_LENGTH, removeDirectionMarks, removeLoneSurrogates } from './untrusted'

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
  /** Whether a record is valid without a field of this schema */
  isOptional?: true
}
export type Infer<Of extends Schema> = Of extends Schema<infer T> ? T : never

/** Maximum length of `longText`, such as notices, descriptions and JSON */
const MAX_LONG_TEXT_LENGTH = 200_000

const createSchema = <T>(parse: Schema<T>['parse']): Schema<T> => ({ parse })
const withDefault = <T>({ parse }: Schema<T>, defaultValue: T): Schema<T> => createSchema(value => parse(value) ?? defaultValue)

/** Truncates a text. An emoji that was cut in half is removed, because half of it can't be encoded in URLs. */
const truncateText = (text: string, maxLength: number) => removeLoneSurrogates(text.slice(0, maxLength))

const toText = (maxLength: number) => (value: unknown) =>
  typeof value === 'string' || typeof value === 'number' ? truncateText(String(value), maxLength) : undefined
const toShortText = toText(MAX_SHORT_TEXT_LENGTH)

const toName = (value: unknown) => {
  const text = toShortText(value)
  return text && removeDirectionMarks(text)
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
/**
 * A short text that is displayed, such as a name, title or street; '' if missing. Control characters that could reverse
 * the text after it are removed.
 */
export const name = withDefault(createSchema(toName), '')
/** A short text that isn't displayed, such as a URL, date or token; '' if missing */
export const text = withDefault(createSchema(toShortText), '')
export const longText = withDefault(createSchema(toText(MAX_LONG_TEXT_LENGTH)), '')
export const number = withDefault(createSchema(toNumber), 0)
/** A number without which the record is invalid */
export const requiredNumber = createSchema(toNumber)
/** A number or a short text; '' if missing. A text that contains only a number, such as "12", becomes a number. */
export const scalar: Schema<number | string> = withDefault(createSchema(value => toNumber(value) ?? toShortText(value)), '')
export const flag = withDefault(createSchema(value => [1, '1', true, 'true'].includes(value as number)), false)
/** A required amount of money or points, as exact decimal text */
export const amount = createSchema(toAmount)
/** An exact amount, such as shipping costs, that is 0 if missing */
export const amountOrZero = createSchema(value => toAmount(value ?? 0))

/** One of the given values, which the server may send as number or text. Any other value becomes the default. */
export const oneOfOrDefault = <const T extends string | number>(values: readonly T[], defaultValue: NoInfer<T>): Schema<T> =>
  withDefault(createSchema<T>(value => values.find(one => String(one) === String(value))), defaultValue)

export const tryParseWithSchema = <Of extends Schema>({ parse }: Of, value: unknown): Infer<Of> | undefined => parse(value) as Infer<Of> | undefined

type Optional<T> = Schema<T> & { isOptional: true }
/** Makes a field optional: a record without it, or with null or an invalid value, stays valid. */
export const optional = <Of extends Schema>({ parse }: Of): Optional<Infer<Of>> =>
  ({ parse: value => value === null || value === undefined ? undefined : parse(value) as Infer<Of> | undefined, isOptional: true })

/** A list without its invalid elements; empty if missing */
export const list = <Of extends Schema>({ parse }: Of): Schema<Infer<Of>[]> =>
  createSchema(value => Array.isArray(value) ? value.map(parse).filter(one => one !== undefined) as Infer<Of>[] : [])

/** Reads an object as a list of its fields, each with its name and value; invalid values are left out. */
export const objectAsEntries = <Of extends Schema>({ parse }: Of): Schema<[string, Infer<Of>][]> =>
  createSchema(value => Object.entries(value && typeof value === 'object' ? value : {}).map(([name, one]) => [name, parse(one)]).filter(([, one]) => one !== undefined) as [string, Infer<Of>][])

type Fields = Record<string, Schema>
type InferRecord<Of extends Fields>
  = & { [Name in keyof Of as Of[Name] extends Optional<unknown> ? never : Name]: Infer<Of[Name]> }
    & { [Name in keyof Of as Of[Name] extends Optional<unknown> ? Name : never]?: Infer<Of[Name]> }
type Flatten<T> = { [Name in keyof T]: T[Name] }

/**
 * An object with these fields. `entries` contains their schemas, to be spread into the definition of another record.
 */
export function record<Of extends Fields>(entries: Of): Schema<Flatten<InferRecord<Of>>> & { entries: Of } {
  const fields = Object.entries(entries)
  return {
    entries,
    parse(value) {
      if (!value || typeof value !== 'object')
        return undefined
      const result: Record<string, unknown> = {}
      for (const [name, { parse, isOptional }] of fields) {
        if (isOptional && !(name in value))
          continue
        const fieldValue = parse((value as Record<string, unknown>)[name])
        if (fieldValue === undefined && !isOptional)
          return undefined
        result[name] = fieldValue
      }
      return result as Flatten<InferRecord<Of>>
    },
  }
}

/** A value that fits one of several schemas; the first that accepts it parses it. */
export const anyOf = <Of extends Schema>(schemas: Of[]): Schema<Infer<Of>> => createSchema((value) => {
  for (const { parse } of schemas) {
    const parsedValue = parse(value)
    if (parsedValue !== undefined)
      return parsedValue as Infer<Of>
  }
})
/** Any object, whose fields the caller must check */
export const anyRecord = createSchema(value => value !== null && typeof value === 'object' && !Array.isArray(value) ? value as Record<string, unknown> : undefined)

/** A JSON text whose content is parsed by the given schema */
export const jsonText = <Of extends Schema>(schema: Of): Schema<Infer<Of>> => createSchema(value => value === undefined ? undefined : tryParseWithSchema(schema, tryParseJson(value)))

/** Maximum length of JSON from users; parsing a longer text would block the page. */
const MAX_JSON_LENGTH = 1_000_000

const FIELD_KINDS = {
  name: toName,
  text: toShortText,
  number: toNumber,
  numbers: (value: unknown) => Array.isArray(value) ? value.slice(0, MAX_SHORT_TEXT_LENGTH).map(toNumber).filter(one => one !== undefined) : undefined,
  /** An object or list, or the JSON text of one */
  object: (value: unknown) => tryParseJson<object>(value),
}
type FieldKinds = typeof FIELD_KINDS

/**
 * Parses the content of a message, or other JSON that users wrote, and returns only the given fields. A field whose
 * value has the wrong kind is undefined. Returns undefined if the text isn't JSON.
 */
export function pickFieldsFromJson<Of extends Record<string, keyof FieldKinds>>(content: unknown, fields: Of): { [Name in keyof Of]?: ReturnType<FieldKinds[Of[Name]]> } | undefined {
  if (typeof content === 'string' && content.length > MAX_JSON_LENGTH)
    return undefined
  const parsedContent = tryParseJson<Record<string, unknown>>(content)
  return parsedContent && Object.fromEntries(Object.entries(fields).map(([field, kind]) => [field, FIELD_KINDS[kind](parsedContent[field])])) as ReturnType<typeof pickFieldsFromJson<Of>>
}
