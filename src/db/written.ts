import type { Statement } from './engine'

/** What a statement writes stands behind these words, however it was put together. */
const WRITES = /\b(?:INTO|UPDATE(?:\s+OR\s+\w+)?|DELETE\s+FROM)\s+(\w+)/gi

const known = new Map<string, string[]>()

/** The tables that a statement writes; none when it only reads. */
export function tablesIn(sql: string): string[] {
  let tables = known.get(sql)
  if (!tables) {
    // "DO UPDATE SET" belongs to an insertion.
    tables = [...sql.matchAll(WRITES)].map(([, table]) => table).filter(table => table.toUpperCase() !== 'SET')
    known.set(sql, tables)
  }
  return tables
}

export const tablesOf = (statements: Statement[]): string[] => statements.flatMap(({ sql }) => tablesIn(sql))

type Listener = (tables: ReadonlySet<string>) => void

const listeners = new Set<Listener>()

/** Hears which tables have changed, as soon as the change stands. Answers how to stop. */
export function onWritten(listener: Listener): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

export function tellWritten(tables: Iterable<string>): void {
  const written = new Set(tables)
  if (written.size)
    listeners.forEach(listener => listener(written))
}
