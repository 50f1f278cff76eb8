import type { Statement } from './database'

/** Finds the names of changed tables in a statement, by the keywords before them. */
const WRITE_PATTERN = /\b(?:INTO|UPDATE(?:\s+OR\s+\w+)?|DELETE\s+FROM)\s+(\w+)/gi

const tablesByStatement = new Map<string, string[]>()

export function changedTablesOf(sql: string): string[] {
  let tables = tablesByStatement.get(sql)
  if (!tables) {
    // In "ON CONFLICT DO UPDATE SET", `SET` isn't a table.
    tables = [...sql.matchAll(WRITE_PATTERN)].map(([, table]) => table).filter(table => table.toUpperCase() !== 'SET')
    tablesByStatement.set(sql, tables)
  }
  return tables
}

export const changedTablesOfBatch = (statements: Statement[]): string[] => statements.flatMap(({ sql }) => changedTablesOf(sql))

type Listener = (tables: ReadonlySet<string>) => void

const listeners = new Set<Listener>()

/** Calls the listener with the changed tables after each commit. Returns a function that removes it. */
export function onAnyTableChanged(listener: Listener): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

export function notifyTablesChanged(changed: Iterable<string>): void {
  const written = new Set(changed)
  if (written.size)
    listeners.forEach(listener => listener(written))
}
