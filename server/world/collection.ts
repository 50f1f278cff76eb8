import type { LongText, Place } from './sharedTexts'
import { Buffer } from 'node:buffer'
import { closeSync, existsSync, fstatSync, ftruncateSync, mkdirSync, openSync, readSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { putBack, SharedTexts, TEXTS } from './sharedTexts'

/**
 * The world is a set of collections that live in memory. Each change is also a line of the world's journal,
 * written before the request that made it is answered, so a server that is killed loses nothing.
 */
export interface Stored { id: number }

type New<T extends Stored> = Omit<T, 'id'> & { id?: number }
/** A record, the number of one that went, or nothing: all of them went. */
type Change = Stored | number | null
type Line = [collection: string, change: Change, long?: Place[]]

const collections = new Map<string, Collection<any>>()
let texts = new SharedTexts()

let journal: number | undefined
let home = ''
/** What the journal has grown by since it was written anew, and how far it may */
let grown = 0
let room = 0
const LEAST_ROOM = 64 * 1024 * 1024

let lines: string[] = []

/** Adds the line of a change, behind those of the long texts in it that the journal doesn't hold yet. */
function addLines(add: (line: string) => void, name: string, change: Change): void {
  if (change === null || typeof change === 'number')
    return add(JSON.stringify([name, change] satisfies Line))
  const { record, places, fresh } = texts.takeOut(change)
  for (const text of fresh)
    add(JSON.stringify([TEXTS, text] satisfies Line))
  add(JSON.stringify([name, record, ...places.length ? [places] : []]))
}

/** So much is written at once: no text may grow without end. */
const PORTION = 1024 * 1024

class Writer {
  size = 0
  private written = 0
  private portion: string[] = []

  constructor(private readonly file: number) {}

  add = (line: string): void => {
    this.portion.push(line, '\n')
    this.size += line.length + 1
    if (this.size - this.written > PORTION)
      this.finish()
  }

  finish(): void {
    writeFileSync(this.file, this.portion.join(''))
    this.written = this.size
    this.portion = []
  }
}

const addLine = (line: string): void => void lines.push(line)

function write(name: string, change: Change): void {
  if (journal === undefined)
    return
  if (!lines.length)
    queueMicrotask(flush)
  addLines(addLine, name, change)
}

const AGAIN_MS = 1000

function flush(): void {
  const written = lines
  lines = []
  if (!written.length || journal === undefined)
    return
  const { size } = fstatSync(journal)
  const writer = new Writer(journal)
  try {
    written.forEach(writer.add)
    writer.finish()
  }
  catch (error) {
    // The disk is full. No half line stays, and the rest waits for room.
    console.error('journal', error)
    ftruncateSync(journal, size)
    lines = written
    setTimeout(flush, AGAIN_MS)
    return
  }
  grown += writer.size
  if (grown > room)
    renew()
}

/** A journal that can't be written anew goes on as it is. */
function renew(): void {
  try {
    keepWorld(home)
  }
  catch (error) {
    console.error('journal', error)
    room = grown + LEAST_ROOM
  }
}

interface Index<T> {
  key(record: T): unknown
  add(record: T): void
  /** `value`: the key under which the record stands */
  delete(record: T, value: unknown): void
  clear(): void
}

/** Where the records after this id begin in a list that is sorted by id */
export function indexAfter(list: readonly Readonly<Stored>[], id: number): number {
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
  /** Ids are never given twice, not even after a removal. */
  private last = 0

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

  add(record: New<T>): Readonly<T> {
    const added = { ...record, id: record.id ?? this.last + 1 } as T
    this.place(added)
    write(this.name, added)
    return added
  }

  change(id: number, fields: Partial<Omit<T, 'id'>>): Readonly<T> {
    const record = this.records.get(id)
    if (!record)
      throw new Error(`${this.name}: no record ${id}`)
    this.update(record, () => Object.assign(record, fields))
    write(this.name, record)
    return record
  }

  remove(id: number): void {
    const record = this.records.get(id)
    if (!record)
      return
    this.records.delete(id)
    this.indexes.forEach(index => index.delete(record, index.key(record)))
    write(this.name, id)
  }

  /** A look-up by a value of the records that stays quick however many there are. */
  index<Key>(key: (record: Readonly<T>) => Key): (key: Key) => Readonly<T>[] {
    const found = new Map<unknown, Set<T>>()
    this.indexes.push({
      key,
      add(record) {
        const value = key(record)
        found.set(value, (found.get(value) ?? new Set()).add(record))
      },
      delete(record, value) {
        const same = found.get(value)
        same?.delete(record)
        if (!same?.size)
          found.delete(value)
      },
      clear: () => found.clear(),
    })
    return value => [...found.get(value) ?? []]
  }

  /** An index whose lists are sorted by id and aren't copied: long ones can be searched with `indexAfter`. Records without a key are left out. */
  sortedIndex<Key>(key: (record: Readonly<T>) => Key | undefined): (key: Key) => readonly Readonly<T>[] {
    const found = new Map<unknown, T[]>()
    this.indexes.push({
      key,
      add(record) {
        const value = key(record)
        if (value === undefined)
          return
        const list = found.get(value) ?? []
        found.set(value, list)
        list.splice(indexAfter(list, record.id), 0, record)
      },
      delete(record, value) {
        const list = found.get(value)
        list?.splice(indexAfter(list, record.id) - 1, 1)
        if (!list?.length)
          found.delete(value)
      },
      clear: () => found.clear(),
    })
    return value => found.get(value) ?? []
  }

  /** Takes a change of the journal. */
  replay(change: T | number | null): void {
    if (change === null)
      return this.clear()
    const id = typeof change === 'number' ? change : change.id
    const known = this.records.get(id)
    if (typeof change === 'number') {
      this.last = Math.max(this.last, id)
      this.records.delete(id)
      if (known)
        this.indexes.forEach(index => index.delete(known, index.key(known)))
    }
    else if (known) {
      this.update(known, () => {
        Object.keys(known).forEach(name => delete known[name as keyof T])
        Object.assign(known, change)
      })
    }
    else {
      this.place(change)
    }
  }

  copyTo({ add }: Writer): void {
    addLines(add, this.name, this.last)
    this.records.forEach(record => addLines(add, this.name, record))
  }

  clear(): void {
    write(this.name, null)
    this.records.clear()
    this.indexes.forEach(index => index.clear())
    this.last = 0
  }

  private place(record: T): void {
    this.records.set(record.id, record)
    this.last = Math.max(this.last, record.id)
    this.indexes.forEach(index => index.add(record))
  }

  /** A changed record keeps its place in all lists that it stays in. */
  private update(record: T, change: () => void): void {
    const earlier = this.indexes.map(({ key }) => key(record))
    change()
    this.indexes.forEach((index, at) => {
      if (index.key(record) === earlier[at])
        return
      index.delete(record, earlier[at])
      index.add(record)
    })
  }
}

/** Declares a part of the world: `export const notes = collection<Note>('notes')` */
export function collection<T extends Stored>(name: string): Collection<T> {
  if (collections.has(name))
    throw new Error(`two collections are called ${name}`)
  const made = new Collection<T>(name)
  collections.set(name, made)
  return made
}

const fileOf = (folder: string) => join(folder, 'journal.jsonl')

const LINE_END = 10
const CHUNK = 1024 * 1024

/** The whole lines of a file of any length; one that was cut off isn't told. */
function* linesIn(path: string): Generator<string> {
  const file = openSync(path, 'r')
  const chunk = Buffer.alloc(CHUNK)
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

/** Reads the world that the folder keeps. Answers false when there is none. */
export function loadWorld(folder: string): boolean {
  if (!existsSync(fileOf(folder)))
    return false
  let isThere = false
  const known = new Map<number, string>()
  for (const line of linesIn(fileOf(folder))) {
    const [name, change, places = []] = JSON.parse(line) as Line
    if (name === TEXTS)
      known.set((change as LongText).id, (change as LongText).text)
    else
      collections.get(name)?.replay(putBack(change, places, known))
    isThere = true
  }
  return isThere
}

/** Writes the world as it is now, and every change from here on. */
export function keepWorld(folder: string): void {
  flush()
  mkdirSync(folder, { recursive: true })
  const file = fileOf(folder)
  rmSync(`${file}.new`, { force: true })
  const fresh = openSync(`${file}.new`, 'a')
  const writer = new Writer(fresh)
  const earlier = texts
  texts = new SharedTexts()
  try {
    collections.forEach(one => one.copyTo(writer))
    writer.finish()
  }
  catch (error) {
    texts = earlier
    closeSync(fresh)
    rmSync(`${file}.new`)
    throw error
  }
  renameSync(`${file}.new`, file)
  if (journal !== undefined)
    closeSync(journal)
  journal = fresh
  home = folder
  grown = 0
  room = Math.max(LEAST_ROOM, writer.size)
}

export function closeWorld(): void {
  flush()
  if (journal !== undefined)
    closeSync(journal)
  journal = undefined
}

export function clearWorld(): void {
  collections.forEach(one => one.clear())
}
