/*
 * Runs the shared driver tests on the phone driver, with the plug-in's native side replaced by the
 * fake, and checks that failed attempts leave nothing blocked. A test adds an operation to the
 * shared set, and the mocked plug-in rejects its next call.
 */
import { expect, it, vi } from 'vitest'
import { driverTests } from './driverTests'
import { createFakeSqlitePlugin } from './fakeSqlitePlugin'
import { deleteDatabaseFile, openDatabaseFile } from './phone'

type FakePlugin = Awaited<ReturnType<typeof createFakeSqlitePlugin>>

/** Operations that the fake phone rejects once */
const refused = vi.hoisted(() => new Set<'open' | 'delete'>())

vi.mock('@capacitor-community/sqlite', async (original) => {
  const plugin = await createFakeSqlitePlugin()
  return { ...await original<object>(), CapacitorSQLite: {
    ...plugin,
    async open(call: Parameters<FakePlugin['open']>[0]) {
      // `Set.delete` returns true only if the entry was there, so one refusal affects one call.
      if (refused.delete('open'))
        throw new Error('Error in creating the database')
      await plugin.open(call)
    },
    async deleteDatabase(call: Parameters<FakePlugin['deleteDatabase']>[0]) {
      if (refused.delete('delete'))
        throw new Error('Failed in deleteDB')
      await plugin.deleteDatabase(call)
    },
  } }
})

it.each(Object.entries(driverTests))('%s', (_, holds) => holds(openDatabaseFile))

it('opens and deletes a database after a failed attempt', async () => {
  refused.add('open')
  await expect(openDatabaseFile(910)).rejects.toThrow('creating')
  // This succeeds only if the failed attempt gave up its connection, because a name can't be
  // connected twice.
  const database = await openDatabaseFile(910)
  await database.run('CREATE TABLE Kept (id INTEGER)')
  await database.close()
  refused.add('delete')
  await expect(deleteDatabaseFile(910)).rejects.toThrow('deleteDB')
  await deleteDatabaseFile(910)
  const again = await openDatabaseFile(910)
  expect(await again.all('SELECT name FROM sqlite_master')).toEqual([])
  await again.close()
})
