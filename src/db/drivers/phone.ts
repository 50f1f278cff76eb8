import type { Database, Statement } from '../database'
import { CapacitorSQLite, SQLiteConnection } from '@capacitor-community/sqlite'
import { createDatabaseFromDriver } from '../connection'
import { fileNameOf } from '../database'

const connections = new SQLiteConnection(CapacitorSQLite)

/** Passes each row separately: the plug-in would write grouped rows into the SQL text instead of binding them. */
const toSingleStatements = ({ sql, values = [], rows = [values] }: Statement) => rows.map(row => ({ statement: sql, values: row }))

const databaseNameOf = (userId: number, fileIndex: number) => `xxx_${fileNameOf(userId, fileIndex)}`

/** Closes a connection, also after a failure. Otherwise the database couldn't be opened until the app restarts. */
const close = (name: string) => connections.closeConnection(name, false)

async function connect(name: string) {
  // After a reload, the native side still holds the old connections. This closes them.
  await connections.checkConnectionsConsistency().catch(() => {})
  const file = await connections.createConnection(name, false, 'no-encryption', 1, false)
  try {
    await file.open()
    return file
  }
  catch (error) {
    await close(name).catch(() => {})
    throw error
  }
}

/** Deletes a database file that isn't open. Opens it first, because the plug-in can only delete open ones. */
export async function deleteDatabaseFile(userId: number, fileIndex = 0): Promise<void> {
  const name = databaseNameOf(userId, fileIndex)
  const file = await connect(name)
  await file.delete().finally(() => close(name))
}

/** Opens a user's database file with the phone's SQLite. */
export async function openDatabaseFile(userId: number, fileIndex = 0): Promise<Database> {
  const name = databaseNameOf(userId, fileIndex)
  const file = await connect(name)

  return createDatabaseFromDriver(userId, {
    async all<Row>(sql: string, values: (string | number | null)[]) {
      return (await file.query(sql, values)).values as Row[] ?? []
    },
    async batch(statements, needsTransaction) {
      const set = statements.flatMap(toSingleStatements)
      if (!set.length)
        return { changes: 0, lastId: 0 }
      const { changes } = set.length > 1
        ? await file.executeSet(set, needsTransaction)
        : await file.run(set[0].statement, set[0].values, false)
      return { changes: changes?.changes ?? 0, lastId: changes?.lastId ?? 0 }
    },
    begin: () => file.beginTransaction(),
    commit: () => file.commitTransaction(),
    rollback: () => file.rollbackTransaction(),
    close: () => close(name),
  })
}
