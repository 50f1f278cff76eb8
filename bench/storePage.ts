import { createPinia, setActivePinia } from 'pinia'
import { handleTabBarBadge } from '@/data/chats/badges'
import { updateReply } from '@/data/chats/conversations'
import { GetMessageList } from '@/data/messages/history'
import { createMessageRows } from '@/data/messages/messageRow'
import { storeMessagesAndUpdateChats } from '@/data/messages/receive'
import { syncStoresWithDatabase } from '../src/data/syncStores'
import { UserTable } from '../src/db/contactTables'
import { database, initDb } from '../src/db/currentDatabase'
import { MessageTable, ReplyTable } from '../src/db/messageTables'
import { clear, insert } from '../src/db/queries'
import { useUser } from '../src/store/user'
import { createNextPacket, FIRST_SENDER_ID, USER_ID } from './packets'

/** Runs in the page that `store.bench.ts` opens. */

export async function signIn(): Promise<void> {
  setActivePinia(createPinia())
  useUser().user = { id: USER_ID, name: '李雷', telephone: '' }
  await initDb(USER_ID)
  syncStoresWithDatabase()
  await insert(UserTable, Array.from({ length: 5000 }, (_, index) => ({ id: FIRST_SENDER_ID + index, name: `朋友${index}` })))
}

async function measureTime(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}

const clearTables = async () => {
  await clear(MessageTable)
  await clear(ReplyTable)
}

/** Returns the milliseconds for inserting only the rows, and for storing messages with their chats and badges. */
export async function measureStoringMessages(messages: number, chats: number): Promise<[bare: number, stored: number]> {
  const packets = Array.from({ length: messages }, (_, index) => createNextPacket(FIRST_SENDER_ID + index % chats))
  const rows = await createMessageRows(packets)
  await clearTables()
  const bare = await measureTime(() => insert(MessageTable, rows))
  await clearTables()
  const stored = await measureTime(() => storeMessagesAndUpdateChats(packets))
  return [bare, stored]
}

const SHORT_CHAT = FIRST_SENDER_ID
const LONG_CHAT = FIRST_SENDER_ID + 2

export async function fillShortAndLongChat(short: number, long: number): Promise<void> {
  await clearTables()
  for (const [peer, count] of [[LONG_CHAT, long], [SHORT_CHAT, short]]) {
    for (let left = count; left > 0; left -= 10_000)
      await insert(MessageTable, await createMessageRows(Array.from({ length: Math.min(left, 10_000) }, () => createNextPacket(peer))))
  }
}

const READS_PER_ROUND = 20
const WATCHERS_DELAY_MS = 500

/**
 * Returns the milliseconds for reading the first page of the short and of the long chat. Repeats each read, because
 * browser clocks are too coarse for a single one.
 */
export async function readPages(): Promise<[short: number, long: number]> {
  const page = (peer: number) => measureTime(async () => {
    for (let read = 0; read < READS_PER_ROUND; read++)
      await GetMessageList(peer, 0, { limit: 30 })
  })
  await page(SHORT_CHAT)
  return [await page(SHORT_CHAT) / READS_PER_ROUND, await page(LONG_CHAT) / READS_PER_ROUND]
}

/** Counts the database queries for the chat list and its badges. */
export async function countChatListQueries(chats: number): Promise<number> {
  await clearTables()
  await storeMessagesAndUpdateChats(Array.from({ length: chats }, (_, index) => createNextPacket(FIRST_SENDER_ID + index)))
  // Lets queries that watch the tables finish first.
  await new Promise(resolve => setTimeout(resolve, WATCHERS_DELAY_MS))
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
