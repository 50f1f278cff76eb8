import { createPinia, setActivePinia } from 'pinia'
import { handleTabBarBadge } from '@/data/chats/badges'
import { updateReply } from '@/data/chats/conversations'
import { GetMessageList } from '@/data/messages/history'
import { buildMessages } from '@/data/messages/messageRow'
import { storeMessages } from '@/data/messages/receive'
import { followAccount } from '../src/data/account'
import { UserTable } from '../src/db/contactTables'
import { MessageTable, ReplyTable } from '../src/db/messageTables'
import { clear, insert } from '../src/db/records'
import { database, initDb } from '../src/db/session'
import { useUser } from '../src/store/user'
import { FIRST_PEER, ME, nextPacket } from './packets'

/** Runs in the page that `store.bench.ts` opens. */

export async function signIn(): Promise<void> {
  setActivePinia(createPinia())
  useUser().user = { id: ME, name: '李雷', telephone: '' }
  await initDb(ME)
  followAccount()
  await insert(UserTable, Array.from({ length: 5000 }, (_, index) => ({ id: FIRST_PEER + index, name: `朋友${index}` })))
}

async function timed(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}

const emptied = async () => {
  await clear(MessageTable)
  await clear(ReplyTable)
}

/** Milliseconds for the bare rows, and for storing them with their chats and badges */
export async function storeBacklog(messages: number, chats: number): Promise<[bare: number, stored: number]> {
  const packets = Array.from({ length: messages }, (_, index) => nextPacket(FIRST_PEER + index % chats))
  const rows = await buildMessages(packets)
  await emptied()
  const bare = await timed(() => insert(MessageTable, rows))
  await emptied()
  const stored = await timed(() => storeMessages(packets))
  return [bare, stored]
}

const SHORT_CHAT = FIRST_PEER
const LONG_CHAT = FIRST_PEER + 2

export async function fillChats(short: number, long: number): Promise<void> {
  await emptied()
  for (const [peer, count] of [[LONG_CHAT, long], [SHORT_CHAT, short]]) {
    for (let left = count; left > 0; left -= 10_000)
      await insert(MessageTable, await buildMessages(Array.from({ length: Math.min(left, 10_000) }, () => nextPacket(peer))))
  }
}

const READS = 20
const SETTLE_MS = 500

/** Milliseconds for the first page of the short chat and of the long one; clocks of pages are too coarse for a single read. */
export async function readPages(): Promise<[short: number, long: number]> {
  const page = (peer: number) => timed(async () => {
    for (let read = 0; read < READS; read++)
      await GetMessageList(peer, 0, { limit: 30 })
  })
  await page(SHORT_CHAT)
  return [await page(SHORT_CHAT) / READS, await page(LONG_CHAT) / READS]
}

/** How many queries the conversation list and its badges take */
export async function countListQueries(chats: number): Promise<number> {
  await emptied()
  await storeMessages(Array.from({ length: chats }, (_, index) => nextPacket(FIRST_PEER + index)))
  // Whoever follows the store has read it.
  await new Promise(resolve => setTimeout(resolve, SETTLE_MS))
  const db = database()
  const { all } = db
  let queries = 0
  db.all = (sql, values) => {
    queries++
    return all(sql, values)
  }
  await Promise.all([updateReply(), handleTabBarBadge()])
  db.all = all
  return queries
}
