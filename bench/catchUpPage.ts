import type { OfflineMessages } from '../src/wire/message'
import type { SocketPacket } from '../src/wire/packet'
import { createPinia, setActivePinia } from 'pinia'
import { updateReply } from '@/data/chats/conversations'
import { buildMessages } from '@/data/messages/messageRow'
import { followAccount } from '../src/data/account'
import { UserTable } from '../src/db/contactTables'
import { InboxTable } from '../src/db/inboxTable'
import { MessageTable, ReplyTable } from '../src/db/messageTables'
import { clear, insert } from '../src/db/records'
import { initDb } from '../src/db/session'
import { catchUp } from '../src/messaging/backlog/catchUp'
import { beginSignIn } from '../src/messaging/lane'
import { useUser } from '../src/store/user'
import { FIRST_PEER, latestId, ME, nextPacket } from './packets'

/** Runs in the page that `catchUp.bench.ts` opens. */

/** As the server tells it: people in one list, each group in its own */
function backlog(messages: SocketPacket[]): OfflineMessages {
  const groups: Record<string, SocketPacket[]> = {}
  for (const message of messages.filter(({ action }) => action === '3'))
    (groups[message.sender] ??= []).push(message)
  return { userMessageList: messages.filter(({ action }) => action === '0'), groupMessageList: Object.values(groups), until: latestId() }
}

export async function signIn(chats: number): Promise<void> {
  setActivePinia(createPinia())
  useUser().token = 'token'
  useUser().user = { id: ME, name: '李雷', telephone: '' }
  await initDb(ME)
  followAccount()
  await insert(UserTable, Array.from({ length: chats }, (_, at) => ({ id: FIRST_PEER + at, name: `朋友${at}` })))
  beginSignIn()
}

async function emptied(): Promise<void> {
  await clear(MessageTable)
  await clear(ReplyTable)
  await clear(InboxTable)
  await updateReply()
}

function watchPauses(): () => number {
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

/** In milliseconds */
export interface CaughtUp {
  /** Writing the bare rows */
  bare: number
  /** A whole catching-up on the same messages */
  whole: number
  /** Reading the server's reply, which the page does in one go */
  read: number
  /** The longest time meanwhile for which the page answered nothing */
  pause: number
}

export async function measure(count: number, chats: number): Promise<CaughtUp> {
  const messages = Array.from({ length: count }, (_, at) => nextPacket(FIRST_PEER + at % chats))
  const rows = await buildMessages(messages)
  await emptied()
  let start = performance.now()
  await insert(MessageTable, rows)
  const bare = performance.now() - start

  await emptied()
  const reply = new TextEncoder().encode(JSON.stringify({ code: 200, data: backlog(messages) }))
  globalThis.fetch = async address => new Response(String(address).includes('offlineNew') ? reply : '{"code":200}')
  start = performance.now()
  JSON.parse(await new Response(reply).text())
  const read = performance.now() - start

  const longestPause = watchPauses()
  start = performance.now()
  await catchUp()
  return { bare, whole: performance.now() - start, read, pause: longestPause() }
}
