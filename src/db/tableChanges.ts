import type { Statement } from './database'

/** The keywords before the name of a changed table */
const WRITE_PATTERN = /\b(?:INTO|UPDATE(?:\s+OR\s+\w+)?|DELETE\s+FROM)\s+(\w+)/gi

const cache = new Map<string, string[]>()

/** The tables that a statement changes */
export function changedTablesOf(sql: string): string[] {
  let tables = cache.get(sql)
  if (!tables) {
    // Skip the `SET` of "DO UPDATE SET".
    tables = [...sql.matchAll(WRITE_PATTERN)].map(([, table]) => table).filter(table => table.toUpperCase() !== 'SET')
    cache.set(sql, tables)
  }
  return tables
}

export const changedTablesOfAll = (statements: Statement[]): string[] => statements.flatMap(({ sql }) => changedTablesOf(sql))

type Listener = (tables: ReadonlySet<string>) => void

const listeners = new Set<Listener>()

/** Calls the listener with the changed tables after each commit. Returns a function that removes it. */
export function onTablesChanged(listener: Listener): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

export function notifyTablesChanged(changed: Iterable<string>): void {
  const written = new Set(changed)
  if (written.size)
    listeners.forEach(listener => listener(written))
}
