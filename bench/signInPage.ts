import type { InitialAccountData, UserRecord } from '../src/wire/account'
import { storeAccountData } from '../src/data/accountData'
import { initTable } from '../src/db/initTable'
import { clear, insert, select } from '../src/db/records'
import { initDb } from '../src/db/session'

/** Runs in the page that `signIn.bench.ts` opens. */

const FRIENDS = 3000
const GROUPS = 40
const LARGE_GROUP = 5000
const SMALL_GROUP = 30

const list = <T>(length: number, item: (at: number) => T) => Array.from({ length }, (_, at) => item(at + 1))

const person = (id: number): UserRecord => ({ id, name: `朋友${id}`, alias: id % 3 ? '' : `备注${id}`, telephone: `+86138${id}`, email: '', gender: id % 2, motto: '慢慢来，比较快' })

const DATA: Partial<InitialAccountData> = {
  friendList: list(FRIENDS, person),
  bothList: [],
  contactList: [],
  groupList: list(GROUPS, groupId => ({
    id: groupId,
    uid: 1,
    name: `群聊${groupId}`,
    memberList: list(groupId === 1 ? LARGE_GROUP : SMALL_GROUP, uid => ({ uid, groupId, name: `朋友${uid}`, type: 0, alias: '', createtime: 1_700_000_000_000 })),
  })),
  silentNotificationList: list(50, targetId => ({ targetId, type: 1 })),
}

/** What the tables hold after a first fill: the yardstick writes the same rows. */
let filled: [table: typeof initTable[number], rows: object[]][]

export async function signIn(): Promise<void> {
  await initDb(7)
  await storeAccountData(DATA)
  filled = await Promise.all(initTable.map(async table => [table, await select(table)] as const)) as typeof filled
}

async function emptied(): Promise<void> {
  for (const [table] of filled)
    await clear(table)
}

async function timed(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}

/** Milliseconds for the bare rows, and for all that follows the server's reply */
export async function fill(): Promise<[bare: number, filled: number]> {
  await emptied()
  const bare = await timed(async () => {
    for (const [table, rows] of filled)
      await insert(table, rows)
  })
  await emptied()
  return [bare, await timed(() => storeAccountData(DATA))]
}
