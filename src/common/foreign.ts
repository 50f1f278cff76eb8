import { readJson } from './json'

/** Marks that turn the direction of what follows them: a file "gpj.exe" would read "exe.jpg". */
const TURNS = /[\u061C\u200E\u200F\u202A-\u202E\u2066-\u2069]/g

/** Half a character is none: addresses can't hold it. */
export const wholeText = (text: string): string => text.replace(/\p{Surrogate}/gu, '')

/** A name as it stands in a line among others; nothing where a server sent none */
export const plainName = (name: string | null | undefined): string => (name ?? '').replace(TURNS, '')

/** No name, title or address that means well is longer. */
const LONGEST = 2000
/** As much of what others wrote as is drawn where it doesn't go on elsewhere */
export const beginningOf = (text: string | null | undefined): string => (text ?? '').slice(0, LONGEST)

/** Records and lists of them take their room; nothing longer is worth the time that reading it takes. */
const LONGEST_JSON = 1_000_000

interface Kinds {
  /** A number counts as its text. */
  text: string
  number: number
  numbers: number[]
  /** A record or a list, written as JSON text within the JSON */
  object: object
}

export type Shape = Record<string, keyof Kinds>
export type Fields<Of extends Shape> = { [Name in keyof Of]?: Kinds[Of[Name]] }

const toText = (value: unknown) => typeof value === 'string' || typeof value === 'number' ? wholeText(plainName(String(value).slice(0, LONGEST))) : undefined

function toNumber(value: unknown): number | undefined {
  const isNumber = typeof value === 'number' || (typeof value === 'string' && value.trim() !== '' && value.length < 30)
  return isNumber && Number.isFinite(Number(value)) ? Number(value) : undefined
}

const READ: { [Kind in keyof Kinds]: (value: unknown) => Kinds[Kind] | undefined } = {
  text: toText,
  number: toNumber,
  numbers: value => Array.isArray(value) ? value.slice(0, LONGEST).map(toNumber).filter(one => one !== undefined) : undefined,
  object: value => readJson(value),
}

/**
 * Reads what others sent as JSON: the known fields, each in its type. Whatever else stands there is dropped, so that
 * nobody's message breaks a page. Nothing when it is no JSON.
 */
export function readFields<Of extends Shape>(text: unknown, shape: Of): Fields<Of> | undefined {
  if (typeof text === 'string' && text.length > LONGEST_JSON)
    return undefined
  const found = readJson<Record<string, unknown>>(text)
  return found && Object.fromEntries(Object.entries(shape).map(([name, kind]) => [name, READ[kind](found[name])])) as Fields<Of>
}
