import type { FieldPath, LongText } from './sharedTexts'
import { AsyncLocalStorage } from 'node:async_hooks'
import { Buffer } from 'node:buffer'
import { closeSync, existsSync, fstatSync, ftruncateSync, mkdirSync, openSync, readSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { inlineLongTexts, SharedTexts, TEXTS_NAME } from './sharedTexts'

/**
 * The server's data ("the world") is a set of collections in memory. Every change is also appended to a journal before
 * the request that caused it is answered, so a crash loses nothing.
 */
export interface Stored { id: number }

type New<T extends Stored> = Omit<T, 'id'> & { id?: number }
/**
 * What a journal line says about a collection: an added or changed record, the id of a deleted one, or null when all
 * records were deleted
 */
type Change = Stored | number | null
type JournalLine = [collection: string, change: Change, long?: FieldPath[]]

const collections = new Map<string, Collection<any>>()
let sharedTexts = new SharedTexts()

let journal: number | undefined
let worldFolder = ''
/** `growth`: by how much the journal has grown since it was last compacted. Above `maxGrowth` it's compacted again. */
let growth = 0
let maxGrowth = 0
const MIN_GROWTH_LIMIT = 64 * 1024 * 1024

let pendingLines: string[] = []

/**
 * Passes the journal line of a change to `add`. Long texts that the journal doesn't contain yet come first, on lines of
 * their own.
 */
function encodeChange(add: (line: string) => void, name: string, change: Change): void {
  if (change === null || typeof change === 'number')
    return add(JSON.stringify([name, change] satisfies JournalLine))
  const { record, places, fresh } = sharedTexts.extract(change)
  for (const text of fresh)
    add(JSON.stringify([TEXTS_NAME, text] satisfies JournalLine))
  add(JSON.stringify([name, record, ...places.length ? [places] : []]))
}

/** Number of characters to write at once. A large journal doesn't fit into a single string. */
const BATCH_SIZE = 1024 * 1024

class BatchWriter {
  size = 0
  private written = 0
  private batch: string[] = []

  constructor(private readonly file: number) {}

  add = (line: string): void => {
    this.batch.push(line, '\n')
    this.size += line.length + 1
    if (this.size - this.written > BATCH_SIZE)
      this.finish()
  }

  finish(): void {
    writeFileSync(this.file, this.batch.join(''))
    this.written = this.size
    this.batch = []
  }
}

/** While a user's request is handled: receives the length of each line that it adds to the journal. */
export const writeListener = new AsyncLocalStorage<(length: number) => void>()

function addLine(line: string): void {
  pendingLines.push(line)
  writeListener.getStore()?.(line.length)
}

function logChange(name: string, change: Change): void {
  if (journal === undefined)
    return
  if (!pendingLines.length)
    queueMicrotask(flush)
  encodeChange(addLine, name, change)
}

const RETRY_DELAY_MS = 1000

function flush(): void {
  const lines = pendingLines
  pendingLines = []
  if (!lines.length || journal === undefined)
    return
  const { size, nlink } = fstatSync(journal)
  // Another server that was started with the same folder has replaced the journal, or somebody has deleted it. Whatever
  // this server still wrote would be lost, so it stops before answering the request.
  if (!nlink)
    throw new Error(`The journal in ${worldFolder} was deleted, or replaced by another server`)
  const writer = new BatchWriter(journal)
  try {
    lines.forEach(writer.add)
    writer.finish()
  }
  catch (error) {
    // The disk is full: remove the half-written part, and try again later.
    console.error('journal', error)
    ftruncateSync(journal, size)
    pendingLines = lines
    setTimeout(flush, RETRY_DELAY_MS)
    return
  }
  growth += writer.size
  if (growth > maxGrowth)
    compactJournal()
}

/** Replaces the journal by one without outdated lines. If that fails, the old one stays in use. */
function compactJournal(): void {
  try {
    persistWorldAndChanges(worldFolder)
  }
  catch (error) {
    console.error('journal', error)
    maxGrowth = growth + MIN_GROWTH_LIMIT
  }
}

interface Index<T> {
  key(record: T): unknown
  add(record: T): void
  /** `value` is the key under which the index holds the record. The record may have changed since it was added. */
  delete(record: T, value: unknown): void
  clear(): void
}

class RecordsByKey<T> {
  /** A single record stands here without a `Set`, which would take more memory than most records. */
  private readonly found = new Map<unknown, T | Set<T>>()

  get(key: unknown): T[] {
    const found = this.found.get(key)
    return found instanceof Set ? [...found] : found ? [found] : []
  }

  add(key: unknown, record: T): void {
    const found = this.found.get(key)
    if (found instanceof Set)
      found.add(record)
    else
      this.found.set(key, found ? new Set([found, record]) : record)
  }

  delete(key: unknown, record: T): void {
    const found = this.found.get(key)
    if (found instanceof Set)
      found.delete(record)
    if (found === record || (found instanceof Set && !found.size))
      this.found.delete(key)
  }

  clear(): void {
    this.found.clear()
  }
}

/** Returns the position of the first record with an id above `id` in a list sorted by id, or the list's length. */
export function indexOfFirstIdAbove(list: readonly Readonly<Stored>[], id: number): number {
  let [low, high] = [0, list.length]
  while (low < high) {
    const middle = (low + high) >> 1
    if (list[middle].id <= id)
      low = middle + 1
    else
      high = middle
  }
  return low
}

export class Collection<T extends Stored> {
  private readonly records = new Map<number, T>()
  private readonly indexes: Index<T>[] = []
  /** The highest id so far. New ids are higher, so that the id of a deleted record is never reused. */
  private lastId = 0

  constructor(private readonly name: string) {}

  get size(): number {
    return this.records.size
  }

  all(): Readonly<T>[] {
    return [...this.records.values()]
  }

  get(id: number): Readonly<T> | undefined {
    return this.records.get(id)
  }

  add({ id = this.lastId + 1, ...fields }: New<T>): Readonly<T> {
    // Starts with the id: appended to the other fields, it would double the memory that a small record takes.
    const added = { id, ...fields } as unknown as T
    this.insert(added)
    logChange(this.name, added)
    return added
  }

  /** Changes the record itself, so everything that holds the record sees the new fields. */
  change(id: number, fields: Partial<Omit<T, 'id'>>): Readonly<T> {
    const record = this.records.get(id)
    if (!record)
      throw new Error(`${this.name}: no record ${id}`)
    this.update(record, () => Object.assign(record, fields))
    logChange(this.name, record)
    return record
  }

  remove(id: number): void {
    const record = this.records.get(id)
    if (!record)
      return
    this.records.delete(id)
    this.indexes.forEach(index => index.delete(record, index.key(record)))
    logChange(this.name, id)
  }

  /** Creates a look-up by key that stays fast with many records: `const notesOf = notes.index(note => note.owner)` */
  index<Key>(key: (record: Readonly<T>) => Key): (key: Key) => Readonly<T>[] {
    const recordsByKey = new RecordsByKey<T>()
    this.indexes.push({
      key,
      add: record => recordsByKey.add(key(record), record),
      delete: (record, value) => recordsByKey.delete(value, record),
      clear: () => recordsByKey.clear(),
    })
    return value => recordsByKey.get(value)
  }

  /** Like `index`, for records with several keys, each once */
  indexByEach<Key>(keys: (record: Readonly<T>) => Key[]): (key: Key) => Readonly<T>[] {
    const recordsByKey = new RecordsByKey<T>()
    this.indexes.push({
      key: keys,
      add: record => keys(record).forEach(key => recordsByKey.add(key, record)),
      delete: (record, values) => (values as Key[]).forEach(key => recordsByKey.delete(key, record)),
      clear: () => recordsByKey.clear(),
    })
    return value => recordsByKey.get(value)
  }

  /**
   * Like `index`, for long lists: they are sorted by id and returned without copying, so callers mustn't change them.
   * Search them with `indexOfFirstIdAbove`. Records without a key are left out.
   */
  sortedIndex<Key>(key: (record: Readonly<T>) => Key | undefined): (key: Key) => readonly Readonly<T>[] {
    const recordsByKey = new Map<unknown, T[]>()
    this.indexes.push({
      key,
      add(record) {
        const value = key(record)
        if (value === undefined)
          return
        const list = recordsByKey.get(value) ?? []
        recordsByKey.set(value, list)
        list.splice(indexOfFirstIdAbove(list, record.id), 0, record)
      },
      delete(record, value) {
        const list = recordsByKey.get(value)
        list?.splice(indexOfFirstIdAbove(list, record.id) - 1, 1)
        if (!list?.length)
          recordsByKey.delete(value)
      },
      clear: () => recordsByKey.clear(),
    })
    return value => recordsByKey.get(value) ?? []
  }

  /** Applies a change from the journal. */
  replay(change: T | number | null): void {
    if (change === null)
      return this.clear()
    const id = typeof change === 'number' ? change : change.id
    const existing = this.records.get(id)
    if (typeof change === 'number') {
      this.lastId = Math.max(this.lastId, id)
      this.records.delete(id)
      if (existing)
        this.indexes.forEach(index => index.delete(existing, index.key(existing)))
    }
    else if (existing) {
      this.update(existing, () => {
        Object.keys(existing).forEach(name => delete existing[name as keyof T])
        Object.assign(existing, change)
      })
    }
    else {
      this.insert(change)
    }
  }

  writeAll({ add }: BatchWriter): void {
    encodeChange(add, this.name, this.lastId)
    this.records.forEach(record => encodeChange(add, this.name, record))
  }

  clear(): void {
    logChange(this.name, null)
    this.records.clear()
    this.indexes.forEach(index => index.clear())
    this.lastId = 0
  }

  private insert(record: T): void {
    this.records.set(record.id, record)
    this.lastId = Math.max(this.lastId, record.id)
    this.indexes.forEach(index => index.add(record))
  }

  /** Changes a record. In the lists of an index it keeps its place, unless its key changes. */
  private update(record: T, change: () => void): void {
    const previousKeys = this.indexes.map(({ key }) => key(record))
    change()
    this.indexes.forEach((index, at) => {
      if (index.key(record) === previousKeys[at])
        return
      index.delete(record, previousKeys[at])
      index.add(record)
    })
  }
}

/** Defines a collection of stored records: `export const notes = defineCollection<Note>('notes')` */
export function defineCollection<T extends Stored>(name: string): Collection<T> {
  if (collections.has(name))
    throw new Error(`two collections are called ${name}`)
  const collection = new Collection<T>(name)
  collections.set(name, collection)
  return collection
}

const fileOf = (folder: string) => join(folder, 'journal.jsonl')

const LINE_END = 10
const CHUNK_SIZE = 1024 * 1024

/** Reads a file of any length line by line. Leaves out a last line that a crash has cut off. */
function* readLines(path: string): Generator<string> {
  const file = openSync(path, 'r')
  const chunk = Buffer.alloc(CHUNK_SIZE)
  let parts: Buffer[] = []
  for (let size = readSync(file, chunk); size; size = readSync(file, chunk)) {
    let from = 0
    for (let end = chunk.indexOf(LINE_END); end >= 0 && end < size; end = chunk.indexOf(LINE_END, from)) {
      yield Buffer.concat([...parts, chunk.subarray(from, end)]).toString()
      parts = []
      from = end + 1
    }
    parts.push(Buffer.from(chunk.subarray(from, size)))
  }
  closeSync(file)
}

/** Loads the world from a folder; returns false when there is none. */
export function loadWorldIfSaved(folder: string): boolean {
  if (!existsSync(fileOf(folder)))
    return false
  let hasData = false
  const texts = new Map<number, string>()
  for (const line of readLines(fileOf(folder))) {
    const [name, change, places = []] = JSON.parse(line) as JournalLine
    if (name === TEXTS_NAME)
      texts.set((change as LongText).id, (change as LongText).text)
    else
      collections.get(name)?.replay(inlineLongTexts(change, places, texts))
    hasData = true
  }
  return hasData
}

/** Writes all collections to a folder, and from now on every change, too. */
export function persistWorldAndChanges(folder: string): void {
  flush()
  mkdirSync(folder, { recursive: true })
  const file = fileOf(folder)
  rmSync(`${file}.new`, { force: true })
  const newJournal = openSync(`${file}.new`, 'a')
  const writer = new BatchWriter(newJournal)
  const previousTexts = sharedTexts
  sharedTexts = new SharedTexts()
  try {
    collections.forEach(one => one.writeAll(writer))
    writer.finish()
  }
  catch (error) {
    sharedTexts = previousTexts
    closeSync(newJournal)
    rmSync(`${file}.new`)
    throw error
  }
  renameSync(`${file}.new`, file)
  if (journal !== undefined)
    closeSync(journal)
  journal = newJournal
  worldFolder = folder
  growth = 0
  maxGrowth = Math.max(MIN_GROWTH_LIMIT, writer.size)
}

export function closeJournal(): void {
  flush()
  if (journal !== undefined)
    closeSync(journal)
  journal = undefined
}

export function clearWorld(): void {
  collections.forEach(one => one.clear())
}
