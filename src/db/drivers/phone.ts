import type { Database, Statement } from '../engine'
import { CapacitorSQLite, SQLiteConnection } from '@capacitor-community/sqlite'
import { openDatabase } from '../connection'
import { fileOf } from '../engine'

const connections = new SQLiteConnection(CapacitorSQLite)

/** The plug-in writes rows given together into the statement's text; one by one it binds them. */
const oneByOne = ({ sql, values = [], rows = [values] }: Statement) => rows.map(row => ({ statement: sql, values: row }))

const nameOf = (userId: number, aside: number) => `xxx_${fileOf(userId, aside)}`

/** A connection left behind would keep its database from being opened until the app restarts. */
const close = (name: string) => connections.closeConnection(name, false)

async function connect(name: string) {
  // A page that reloads has lost the connections that the shell still holds.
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

/** Removes a closed database for good; the plug-in wants it open for that. */
export async function erase(userId: number, aside = 0): Promise<void> {
  const name = nameOf(userId, aside)
  const file = await connect(name)
  await file.delete().finally(() => close(name))
}

/** SQLite of the phone's own, through the plug-in. */
export async function open(userId: number, aside = 0): Promise<Database> {
  const name = nameOf(userId, aside)
  const file = await connect(name)

  return openDatabase(userId, {
    async all<Row>(sql: string, values: (string | number | null)[]) {
      return (await file.query(sql, values)).values as Row[] ?? []
    },
    async batch(statements, alone) {
      const set = statements.flatMap(oneByOne)
      if (!set.length)
        return { changes: 0, lastId: 0 }
      const { changes } = set.length > 1
        ? await file.executeSet(set, alone)
        : await file.run(set[0].statement, set[0].values, false)
      return { changes: changes?.changes ?? 0, lastId: changes?.lastId ?? 0 }
    },
    begin: () => file.beginTransaction(),
    commit: () => file.commitTransaction(),
    rollback: () => file.rollbackTransaction(),
    close: () => close(name),
  })
}
