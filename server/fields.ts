import type { FastifyRequest } from 'fastify'
import { isWithinMaxDepth, readJson } from '@/common/json'
import { removeLoneSurrogates } from '@/common/untrusted'
import { Refusal } from './refusal'

const record = (value: unknown) => value !== null && typeof value === 'object' ? value : {}

const MAX_LINE_LENGTH = 200
/** Longer texts would fill the disk, and the phones that receive them. A hundred merged messages fit. */
const MAX_TEXT_LENGTH = 200_000
/** For file names and URLs */
const MAX_ADDRESS_LENGTH = 2000

export const isFileAddress = (value: unknown): value is string => typeof value === 'string' && value.length <= MAX_ADDRESS_LENGTH

/** Reads the parameters of a request with the expected type; throws when a value has another one. */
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
    return this.missing(name, otherwise)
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
      return this.missing(name, otherwise)
    const value = Number(this.text(name))
    return Number.isFinite(value) ? value : this.missing(name)
  }

  /** An object, such as a packet. The caller must check its fields. */
  record<T extends object>(name: string): T {
    return this.json<T>(name) ?? this.missing(name)
  }

  list<T = unknown>(name: string, otherwise?: T[]): T[] {
    const value = this.json<T[]>(name)
    if (!Array.isArray(value))
      return this.missing(name, otherwise)
    return value.includes(null as T) ? this.missing(name) : value
  }

  ids(name: string): number[] {
    const ids = this.list(name).map(Number)
    return ids.every(Number.isSafeInteger) ? [...new Set(ids)] : this.missing(name)
  }

  private json<T extends object>(name: string): T | undefined {
    const value = readJson<T>(this.get(name))
    return isWithinMaxDepth(value) ? value : this.missing(name)
  }

  private missing<T>(name: string, otherwise?: T): T {
    if (otherwise === undefined)
      throw new Refusal(`参数有误：${name}`, 400)
    return otherwise
  }
}
