import type { HistoryPart } from './parts'
import type { Id } from '@/common/ids'
import type { Recall } from '@/data/messages/receive'
import type { MessageWithFile, NewMessage } from '@/data/types'
import type { SocketPacket } from '@/wire/packet'
import { ref, shallowRef } from 'vue'
import { sameId } from '@/common/ids'
import { chatKey, chatOf, sameChat } from '@/data/chats/chatKind'
import { readTitle } from '@/data/content/messageTitle'
import { getArrivals, GetMessageList, getMsg, getMsgs } from '@/data/messages/history'
import { keyOf } from '@/data/messages/messageKey'
import { glance } from '@/data/messages/messageRow'
import { TAKEN_BACK } from '@/data/messages/messages'
import { isOwn } from '@/data/people/authors'
import { FAILED_BY } from '@/features/chats/failures'
import { isUnderWay } from '@/features/chats/underWay'
import { useUser } from '@/store/user'
import { isAfter, newPart, putIn, takeOut } from './parts'

const PAGE = 30
/** When more come at once, they are loaded page by page, as the reader gets to them. */
const FLOOD = 60

/** What was on its way when the app ended has failed: it can be sent again. */
const cutOff = (row: MessageWithFile): MessageWithFile =>
  row.loading === 1 && isOwn(row) && !isUnderWay(row) ? { ...row, loading: 0, fail: FAILED_BY.sending } : row

/** The columns that only the store fills, for a message that is shown before it is stored */
const UNSTORED = { backMsg: '', backFormat: -1, updatetime: -1, Chatappendixsid: null, Chatappendixsuuid: null, Chatappendixscontent: null }

/** What the window holds of a chat: an unbroken run of its messages, in the order of the server's time. */
export function useHistory(peer: Id, action: Id) {
  const chat = chatKey(peer, action)
  const parts = shallowRef<HistoryPart[]>([])
  /** The run begins with the oldest message of the chat. */
  const complete = ref(false)
  /** The run ends with the newest one. */
  const live = ref(true)
  const failed = ref(false)
  let loading: Promise<void> | undefined
  /** The highest id that was read: later ones have come since. */
  let lastRead = 0

  const oldest = () => parts.value[0]?.rows[0]
  const newest = () => parts.value.at(-1)?.rows.at(-1)

  /** Pages come newest first. */
  function part(page: MessageWithFile[]) {
    lastRead = page.reduce((highest, { id }) => Math.max(highest, id), lastRead)
    return page.length ? [newPart(page.reverse().map(cutOff))] : []
  }

  /** One page at a time */
  function load(work: () => Promise<void>): Promise<void> {
    failed.value = false
    loading ??= work().catch((error) => {
      console.error('history', error)
      failed.value = true
    }).finally(() => loading = undefined)
    return loading
  }

  const older = () => load(async () => {
    if (complete.value)
      return
    const { data, more } = await GetMessageList(peer, action, { before: oldest(), limit: PAGE })
    parts.value = [...part(data), ...parts.value]
    complete.value = !more
  })

  const newer = () => load(async () => {
    if (live.value)
      return
    const { data, more } = await GetMessageList(peer, action, { after: newest(), limit: PAGE })
    parts.value = [...parts.value, ...part(data)]
    live.value = !more
  })

  /** Leaves the past for the newest page. */
  const toNewest = () => load(async () => {
    const { data, more } = await GetMessageList(peer, action, { limit: PAGE })
    parts.value = part(data)
    complete.value = !more
    live.value = true
  })

  /** Opens the chat at one of its messages; at its end when that one is gone. */
  const openAt = (id: number) => load(async () => {
    const target = await getMsg({ id })
    const here = target && sameChat(chatOf(target, useUser().user!.id), chat)
    const [above, below] = await Promise.all([
      GetMessageList(peer, action, { before: here ? target : undefined, limit: PAGE }),
      here ? GetMessageList(peer, action, { after: target, limit: PAGE }) : { data: [], more: false },
    ])
    parts.value = part([...below.data, ...here ? [target] : [], ...above.data])
    complete.value = !above.more
    live.value = !below.more
  })

  /** Shows new messages, and old ones as they are now. What lies beyond the run comes with its page. */
  function show(rows: MessageWithFile[]) {
    const [first, last] = [oldest(), newest()]
    const within = rows.filter(row => !(first && !complete.value && isAfter(first, row)) && !(last && !live.value && isAfter(row, last)))
    parts.value = within.reduce(putIn, parts.value)
  }

  const showStored = (rows: MessageWithFile[]) => show(rows.map(cutOff))

  /** Looks for what was stored since the last look, however old it is. Answers whether it could all be shown. */
  async function lookForNew() {
    await loading
    const rows = await getArrivals(peer, action, lastRead, FLOOD)
    if (rows.length < FLOOD)
      showStored(rows)
    else
      live.value = false
    lastRead = rows.reduce((highest, { id }) => Math.max(highest, id), lastRead)
    return live.value
  }

  /** Reads messages of the run again; what is no longer stored leaves it. */
  async function refresh(messageIds: number[]) {
    const shown = parts.value.flatMap(({ rows }) => rows).filter(({ id }) => id > 0)
    // The end of a failed sending shows even when the store can't be read.
    show(shown.filter(row => messageIds.includes(row.messageId) && cutOff(row) !== row).map(cutOff))
    const rows = await getMsgs({ messageId: { in: messageIds } })
    const isMissing = (row: MessageWithFile) => messageIds.includes(row.messageId) && !rows.some(({ id }) => id === row.id)
    // The server may have given it a number meanwhile.
    const missing = shown.filter(isMissing)
    if (missing.length)
      rows.push(...await getMsgs({ id: { in: missing.map(({ id }) => id) } }))
    showStored(rows.filter(row => shown.some(({ id }) => id === row.id)))
    parts.value = takeOut(parts.value, row => row.id > 0 && isMissing(row))
  }

  const isKnown = (row: NewMessage) => parts.value.some(({ rows }) => rows.some(one => keyOf(one) === keyOf(row)))

  /** Shows a message that has come while it is still being stored; one that answers to another waits for that one. */
  function preview(packet: SocketPacket) {
    if (loading || readTitle(packet.title).qt)
      return
    const row = glance(packet)
    if (!isKnown(row) && sameChat(chatOf(row, useUser().user!.id), chat))
      show([{ ...row, id: -row.messageId, ...UNSTORED }])
  }

  /** What is taken back while it is still being stored can't be read any longer; the store tells of the others. */
  function withdraw({ messageId, action, sender }: Recall) {
    const row = parts.value.flatMap(({ rows }) => rows).find(one => one.id < 0 && one.messageId === messageId)
    if (row && sameId(row.sender, sender) && row.type === chatKey(0, action).type)
      show([{ ...row, action, format: 0, content: TAKEN_BACK }])
  }

  /** Shows what the user has just written, before the store is asked for it. */
  function showWritten(row: NewMessage) {
    if (live.value && !loading && !isKnown(row))
      show([{ ...row, id: -row.messageId, ...UNSTORED }])
  }

  /** The message is stored now: from here on it can be quoted, deleted or recalled. */
  async function showKept(id: number) {
    await loading
    if (live.value)
      showStored(await getMsgs({ id }))
    else
      await toNewest()
  }

  const newestTime = () => newest()?.timestamp ?? 0

  return { parts, complete, live, failed, older, newer, toNewest, openAt, show, lookForNew, refresh, preview, withdraw, showWritten, showKept, newestTime }
}

export type ChatHistory = ReturnType<typeof useHistory>
