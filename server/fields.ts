import type { FastifyRequest } from 'fastify'
import { wholeText } from '@/common/foreign'
import { isShallow, readJson } from '@/common/json'
import { Refusal } from './refusal'

const record = (value: unknown) => value !== null && typeof value === 'object' ? value : {}

const LONGEST_LINE = 200
/** Whoever stores more would fill the world, and the phones of those who read it. A hundred merged messages fit. */
const LONGEST_TEXT = 200_000
/** The name of a file, or where it lies */
const LONGEST_ADDRESS = 2000

export const isAddress = (value: unknown): value is string => typeof value === 'string' && value.length <= LONGEST_ADDRESS

/** What came with a request, read with the type that is expected. A value of another type is refused. */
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
    if (typeof value === 'string' && value.length > LONGEST_TEXT)
      throw new Refusal('内容过长')
    if (typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean')
      return wholeText(String(value))
    return this.missing(name, otherwise)
  }

  /** A name or a greeting, which stands in the lists of others */
  line(name: string, otherwise?: string): string {
    const text = this.text(name, otherwise)
    if (text.length > LONGEST_LINE)
      throw new Refusal(`内容不能超过${LONGEST_LINE}个字`)
    return text
  }

  /** A line that isn't blank, shorn of the blanks around it */
  filled(name: string, message: string): string {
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

  /** A whole record, such as a packet; who takes it checks what it holds. */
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
    return isShallow(value) ? value : this.missing(name)
  }

  private missing<T>(name: string, otherwise?: T): T {
    if (otherwise === undefined)
      throw new Refusal(`参数有误：${name}`, 400)
    return otherwise
  }
}
