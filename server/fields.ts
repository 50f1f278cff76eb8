import type { FastifyRequest } from 'fastify'
import { isWithinMaxDepth, tryParseJson } from '@/common/json'
import { removeLoneSurrogates } from '@/common/untrusted'
import { Refusal } from './refusal'

const record = (value: unknown) => value !== null && typeof value === 'object' ? value : {}

const MAX_LINE_LENGTH = 200
/**
 * Maximum length of a text in a request: longer ones would fill the server's disk and the receivers' phones. A hundred
 * merged messages fit.
 */
export const MAX_TEXT_LENGTH = 200_000
/** Maximum length of a URL or file name */
const MAX_URL_LENGTH = 2000

export const isUrlShortEnough = (value: unknown): value is string => typeof value === 'string' && value.length <= MAX_URL_LENGTH

/**
 * Reads the parameters of a request with the expected type. Throws when a value has another type, or is missing and has
 * no default.
 */
export class Fields {
  private readonly given: object[]

  constructor({ query, body, params }: Pick<FastifyRequest, 'query' | 'body' | 'params'>) {
    this.given = [params, body, query].map(record)
  }

  private get(name: string): unknown {
    const holder = this.given.find(one => Object.hasOwn(one, name))
    return holder?.[name as keyof typeof holder]
  }

  has(name: string): boolean {
    const value = this.get(name)
    return value !== undefined && value !== null && value !== ''
  }

  text(name: string, otherwise?: string): string {
    const value = this.get(name)
    if (typeof value === 'string' && value.length > MAX_TEXT_LENGTH)
      throw new Refusal('内容过长')
    if (typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean')
      return removeLoneSurrogates(String(value))
    return this.fallbackOrThrow(name, otherwise)
  }

  /** A short text, such as a name or greeting, which others see in lists */
  line(name: string, otherwise?: string): string {
    const text = this.text(name, otherwise)
    if (text.length > MAX_LINE_LENGTH)
      throw new Refusal(`内容不能超过${MAX_LINE_LENGTH}个字`)
    return text
  }

  /** A short text without surrounding spaces; throws `message` when it's empty. */
  requiredLine(name: string, message: string): string {
    const text = this.line(name, '').trim()
    if (!text)
      throw new Refusal(message)
    return text
  }

  number(name: string, otherwise?: number): number {
    if (!this.has(name))
      return this.fallbackOrThrow(name, otherwise)
    const value = Number(this.text(name))
    return Number.isFinite(value) ? value : this.fallbackOrThrow(name)
  }

  /** An object, such as a packet. The caller must check its fields. */
  record<T extends object>(name: string): T {
    return this.json<T>(name) ?? this.fallbackOrThrow(name)
  }

  list<T = unknown>(name: string, otherwise?: T[]): T[] {
    const value = this.json<T[]>(name)
    if (!Array.isArray(value))
      return this.fallbackOrThrow(name, otherwise)
    return value.includes(null as T) ? this.fallbackOrThrow(name) : value
  }

  /** A list of ids, each once */
  ids(name: string): number[] {
    return this.uniqueIds(name, this.list(name))
  }

  /** The ids of an object such as `{ "12": "林夏" }`, which names people by id, each once */
  idsInKeys(name: string): number[] {
    return this.uniqueIds(name, Object.keys(this.record(name)))
  }

  private uniqueIds(name: string, values: unknown[]): number[] {
    const ids = values.map(Number)
    return ids.every(Number.isSafeInteger) ? [...new Set(ids)] : this.fallbackOrThrow(name)
  }

  private json<T extends object>(name: string): T | undefined {
    const value = tryParseJson<T>(this.get(name))
    return isWithinMaxDepth(value) ? value : this.fallbackOrThrow(name)
  }

  private fallbackOrThrow<T>(name: string, otherwise?: T): T {
    if (otherwise === undefined)
      throw new Refusal(`参数有误：${name}`, 400)
    return otherwise
  }
}
