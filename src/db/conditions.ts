import type { SqlValue } from './database'
import type { RowOf, TableDefinition } from './definition'
import type { Id } from '@/common/ids'

/** Ids may be strings; they are converted to the column's type. */
type Comparable<T> = T extends number ? Id : T

type Condition<T> = Comparable<T>
  | { in: readonly Comparable<T>[] }
  | { not: Comparable<T> }
  | { below: Comparable<T> }

/** Conditions that a row must all meet */
export type Where<Table extends TableDefinition> = { [Name in keyof RowOf<Table>]?: Condition<RowOf<Table>[Name]> }

export interface Clause {
  sql: string
  values: SqlValue[]
}

/** Compares with a list of any length, bound as a single JSON value. */
export const IN_LIST = 'IN (SELECT value FROM json_each(?))'

export const toJsonList = (values: readonly SqlValue[]): string => JSON.stringify(values)

/** Compares with a pattern from `createLikePattern`. */
export const CONTAINS = `LIKE ? ESCAPE '\\'`

export const createLikePattern = (keyword: string): string => `%${keyword.replace(/[\\%_]/g, '\\$&')}%`

function clause(column: string, isNumber: boolean, condition: unknown): Clause {
  const value = (plain: unknown) => isNumber ? Number(plain) : String(plain)
  if (typeof condition !== 'object' || condition === null)
    return { sql: `${column} = ?`, values: [value(condition)] }
  const [[operator, operand]] = Object.entries(condition)
  if (operator === 'in')
    return { sql: `${column} ${IN_LIST}`, values: [toJsonList((operand as unknown[]).map(value))] }
  return { sql: `${column} ${operator === 'not' ? '<>' : '<'} ?`, values: [value(operand)] }
}

export function whereClause<Table extends TableDefinition>(table: Table, where: Where<Table>): Clause {
  const clauses = Object.entries(where).map(([column, condition]) => {
    if (!Object.hasOwn(table.columns, column))
      throw new Error(`${table.name} has no column ${column}`)
    return clause(`${table.name}.${column}`, table.columns[column].dataType === 'number', condition)
  })
  return {
    sql: clauses.length ? ` WHERE ${clauses.map(({ sql }) => sql).join(' AND ')}` : '',
    values: clauses.flatMap(({ values }) => values),
  }
}
