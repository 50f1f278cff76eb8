import type { OfflineMessages } from '../src/wire/message'
import type { SocketPacket } from '../src/wire/packet'
import { createPinia, setActivePinia } from 'pinia'
import { updateReply } from '@/data/chats/conversations'
import { createMessageRows } from '@/data/messages/messageRow'
import { syncStoresWithDatabase } from '../src/data/syncStores'
import { UserTable } from '../src/db/contactTables'
import { initDb } from '../src/db/currentDatabase'
import { InboxTable } from '../src/db/inboxTable'
import { MessageTable, ReplyTable } from '../src/db/messageTables'
import { clear, insert } from '../src/db/queries'
import { catchUp } from '../src/messaging/backlog/catchUp'
import { allowPacketHandling } from '../src/messaging/queues'
import { useUser } from '../src/store/user'
import { createNextPacket, FIRST_SENDER_ID, lastCreatedId, USER_ID } from './packets'

/** Runs in the page that `catchUp.bench.ts` opens. */

/** Formats messages like the server's backlog: personal messages in one list, each group in its own. */
function toBacklog(messages: SocketPacket[]): OfflineMessages {
  const groups: Record<string, SocketPacket[]> = {}
  for (const message of messages.filter(({ action }) => action === '3'))
    (groups[message.sender] ??= []).push(message)
  return { userMessageList: messages.filter(({ action }) => action === '0'), groupMessageList: Object.values(groups), until: lastCreatedId() }
}

export async function signIn(chats: number): Promise<void> {
  setActivePinia(createPinia())
  useUser().token = 'token'
  useUser().user = { id: USER_ID, name: '李雷', telephone: '' }
  await initDb(USER_ID)
  syncStoresWithDatabase()
  await insert(UserTable, Array.from({ length: chats }, (_, at) => ({ id: FIRST_SENDER_ID + at, name: `朋友${at}` })))
  allowPacketHandling()
}

async function clearTables(): Promise<void> {
  await clear(MessageTable)
  await clear(ReplyTable)
  await clear(InboxTable)
  await updateReply()
}

function trackLongestPause(): () => number {
  let longest = 0
  let last = performance.now()
  const beat = () => {
    const now = performance.now()
    longest = Math.max(longest, now - last)
    last = now
  }
  const timer = setInterval(beat)
  return () => {
    clearInterval(timer)
    beat()
    return longest
  }
}

/** Durations measured with one and the same backlog of messages, in milliseconds */
export interface CatchUpTimes {
  /** Inserting the finished rows of the messages into the database: the yardstick for `whole` */
  bare: number
  /** Catching up on the backlog as the app does it, from the request to the updated chats */
  whole: number
  /** Parsing the server's response, which blocks the page once */
  read: number
  /** The longest time for which the page was blocked */
  pause: number
}

export async function measureCatchUp(count: number, chats: number): Promise<CatchUpTimes> {
  const messages = Array.from({ length: count }, (_, at) => createNextPacket(FIRST_SENDER_ID + at % chats))
  const rows = await createMessageRows(messages)
  await clearTables()
  let start = performance.now()
  await insert(MessageTable, rows)
  const bare = performance.now() - start

  await clearTables()
  const reply = new TextEncoder().encode(JSON.stringify({ code: 200, data: toBacklog(messages) }))
  globalThis.fetch = async address => new Response(String(address).includes('offlineNew') ? reply : '{"code":200}')
  start = performance.now()
  JSON.parse(await new Response(reply).text())
  const read = performance.now() - start

  const longestPause = trackLongestPause()
  start = performance.now()
  await catchUp()
  return { bare, whole: performance.now() - start, read, pause: longestPause() }
}
