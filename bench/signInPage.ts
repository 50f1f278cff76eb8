/*
 * Times storing a large account's data against inserting the same finished rows directly. signIn
 * must run first, as it opens the database, stores the data once and reads back the rows that the
 * bare insert then reuses. Both timings start from emptied tables, so their ratio shows what the
 * app's own processing costs beyond writing rows.
 */
import type { InitialAccountData, UserRecord } from '../src/wire/account'
import { storeAccountData } from '../src/data/storeAccountData'
import { initDb } from '../src/db/currentDatabase'
import { initTable } from '../src/db/initTable'
import { clear, insert, select } from '../src/db/queries'

/** Runs in the page that `signIn.bench.ts` opens. */

const FRIENDS = 3000
const GROUPS = 40
/**
 * Group 1 is the large one: 5000 + 39 * 30 = 6170 members in all.
 */
const LARGE_GROUP = 5000
const SMALL_GROUP = 30

/**
 * Counts from 1, so that ids do too: a length of 3 calls item with 1, 2 and 3.
 */
const createList = <T>(length: number, item: (at: number) => T) => Array.from({ length }, (_, at) => item(at + 1))

/**
 * Every third person has an alias: 3 gets one, 1 and 2 have none.
 */
const createPerson = (id: number): UserRecord => ({ id, name: `朋友${id}`, alias: id % 3 ? '' : `备注${id}`, telephone: `+86138${id}`, email: '', gender: id % 2, motto: '慢慢来，比较快' })

const DATA: Partial<InitialAccountData> = {
  friendList: createList(FRIENDS, createPerson),
  bothList: [],
  contactList: [],
  groupList: createList(GROUPS, groupId => ({
    id: groupId,
    uid: 1,
    name: `群聊${groupId}`,
    memberList: createList(groupId === 1 ? LARGE_GROUP : SMALL_GROUP, uid => ({ uid, groupId, name: `朋友${uid}`, type: 0, alias: '', createtime: 1_700_000_000_000 })),
  })),
  silentNotificationList: createList(50, targetId => ({ targetId, type: 1 })),
}

/** The rows after storing the account data. For comparison, the same rows are inserted directly. */
let storedRows: [table: typeof initTable[number], rows: object[]][]

export async function signIn(): Promise<void> {
  await initDb(7)
  await storeAccountData(DATA)
  storedRows = await Promise.all(initTable.map(async table => [table, await select(table)] as const)) as typeof storedRows
}

async function clearTables(): Promise<void> {
  for (const [table] of storedRows)
    await clear(table)
}

async function measureTime(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}

/** Returns the milliseconds for inserting only the rows, and for storing the complete account data. */
export async function measureStoringAccountData(): Promise<[bare: number, filled: number]> {
  await clearTables()
  const bare = await measureTime(async () => {
    for (const [table, rows] of storedRows)
      await insert(table, rows)
  })
  // Without clearing again, the second timing would meet the rows just inserted.
  await clearTables()
  return [bare, await measureTime(() => storeAccountData(DATA))]
}
