import type { SqlValue } from './database'
import type { RowOf, TableDefinition } from './definition'
import type { Id } from '@/common/ids'

/** A value to compare a column with. Ids may be strings, even if the column holds numbers. */
type Comparable<T> = T extends number ? Id : T

type Condition<T> = Comparable<T>
  | { in: readonly Comparable<T>[] }
  | { not: Comparable<T> }
  | { below: Comparable<T> }

/** Conditions for columns, joined with AND. A plain value is one that the column must equal. */
export type Where<Table extends TableDefinition> = { [Name in keyof RowOf<Table>]?: Condition<RowOf<Table>[Name]> }

export interface Clause {
  sql: string
  values: SqlValue[]
}

/** SQL condition for values in a list of any length; its single parameter comes from `toJsonList`. */
export const IN_LIST = 'IN (SELECT value FROM json_each(?))'

export const toJsonList = (values: readonly SqlValue[]): string => JSON.stringify(values)

/** SQL condition for texts that contain a keyword; its parameter comes from `createLikePattern`. */
export const CONTAINS = `LIKE ? ESCAPE '\\'`

export const createLikePattern = (keyword: string): string => `%${keyword.replace(/[\\%_]/g, '\\$&')}%`

function createColumnClause(column: string, isNumber: boolean, condition: unknown): Clause {
  const toColumnValue = (plain: unknown) => isNumber ? Number(plain) : String(plain)
  if (typeof condition !== 'object' || condition === null)
    return { sql: `${column} = ?`, values: [toColumnValue(condition)] }
  const [[operator, operand]] = Object.entries(condition)
  if (operator === 'in')
    return { sql: `${column} ${IN_LIST}`, values: [toJsonList((operand as unknown[]).map(toColumnValue))] }
  return { sql: `${column} ${operator === 'not' ? '<>' : '<'} ?`, values: [toColumnValue(operand)] }
}

export function createWhereClause<Table extends TableDefinition>(table: Table, where: Where<Table>): Clause {
  const clauses = Object.entries(where).map(([column, condition]) => {
    if (!Object.hasOwn(table.columns, column))
      throw new Error(`${table.name} has no column ${column}`)
    return createColumnClause(`${table.name}.${column}`, table.columns[column].dataType === 'number', condition)
  })
  return {
    sql: clauses.length ? ` WHERE ${clauses.map(({ sql }) => sql).join(' AND ')}` : '',
    values: clauses.flatMap(({ values }) => values),
  }
}
