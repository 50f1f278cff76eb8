import type { HistoryPart } from './historyParts'
import type { Id } from '@/common/ids'
import type { Recall } from '@/data/messages/receive'
import type { MessageWithFile, NewMessage } from '@/data/types'
import type { SocketPacket } from '@/wire/packet'
import { ref, shallowRef } from 'vue'
import { sameId } from '@/common/ids'
import { chatOf, createChatKey, isSameChat } from '@/data/chats/chatKind'
import { parseMessageTitle } from '@/data/content/messageTitle'
import { findMessagesStoredAfter, GetMessageList, getMsg, getMsgs } from '@/data/messages/history'
import { messageKeyOf } from '@/data/messages/messageKey'
import { createProvisionalMessage } from '@/data/messages/messageRow'
import { RECALLED_TEXT } from '@/data/messages/messages'
import { isOwn } from '@/data/people/authors'
import { FAILURE } from '@/features/chats/failures'
import { isBeingSent } from '@/features/chats/sendingMessages'
import { useUser } from '@/store/user'
import { createHistoryPart, insertMessage, isAfterMessage, removeMessagesFrom } from './historyParts'

const PAGE_SIZE = 30
/** With more new messages than this, they're loaded page by page while scrolling. */
const MAX_NEW_MESSAGES = 60

/** Marks a message as failed if sending it was interrupted by closing the app, so that it can be sent again. */
const markInterrupted = (row: MessageWithFile): MessageWithFile =>
  row.loading === 1 && isOwn(row) && !isBeingSent(row) ? { ...row, loading: 0, fail: FAILURE.sending } : row

/** Columns that only the database fills, for messages displayed before they are stored */
const EMPTY_COLUMNS = { backMsg: '', backFormat: -1, updatetime: -1, Chatappendixsid: null, Chatappendixsuuid: null, Chatappendixscontent: null }

/** The loaded messages of a chat: a range without gaps, sorted by the server's time. */
export function useChatHistory(peer: Id, action: Id) {
  const chat = createChatKey(peer, action)
  const parts = shallowRef<HistoryPart[]>([])
  /** Whether the range begins with the oldest message of the chat */
  const complete = ref(false)
  /** Whether the range ends with the newest message of the chat */
  const live = ref(true)
  const failed = ref(false)
  let loading: Promise<void> | undefined
  /** The highest id loaded so far; higher ids are new messages. */
  let highestId = 0

  const oldest = () => parts.value[0]?.rows[0]
  const newest = () => parts.value.at(-1)?.rows.at(-1)

  /** Creates a part from a page, which the database returns newest first. */
  function toParts(page: MessageWithFile[]) {
    highestId = page.reduce((highest, { id }) => Math.max(highest, id), highestId)
    return page.length ? [createHistoryPart(page.reverse().map(markInterrupted))] : []
  }

  function runLoad(work: () => Promise<void>): Promise<void> {
    failed.value = false
    loading ??= work().catch((error) => {
      console.error('history', error)
      failed.value = true
    }).finally(() => loading = undefined)
    return loading
  }

  const older = () => runLoad(async () => {
    if (complete.value)
      return
    const { data, hasMore: more } = await GetMessageList(peer, action, { before: oldest(), limit: PAGE_SIZE })
    parts.value = [...toParts(data), ...parts.value]
    complete.value = !more
  })

  const newer = () => runLoad(async () => {
    if (live.value)
      return
    const { data, hasMore: more } = await GetMessageList(peer, action, { after: newest(), limit: PAGE_SIZE })
    parts.value = [...parts.value, ...toParts(data)]
    live.value = !more
  })

  /** Replaces the loaded range by the newest page. */
  const toNewest = () => runLoad(async () => {
    const { data, hasMore: more } = await GetMessageList(peer, action, { limit: PAGE_SIZE })
    parts.value = toParts(data)
    complete.value = !more
    live.value = true
  })

  /** Opens the chat at the given message, or at the end if it no longer exists. */
  const openAt = (id: number) => runLoad(async () => {
    const target = await getMsg({ id })
    const exists = target && isSameChat(chatOf(target, useUser().user!.id), chat)
    const [above, below] = await Promise.all([
      GetMessageList(peer, action, { before: exists ? target : undefined, limit: PAGE_SIZE }),
      exists ? GetMessageList(peer, action, { after: target, limit: PAGE_SIZE }) : { data: [], hasMore: false },
    ])
    parts.value = toParts([...below.data, ...exists ? [target] : [], ...above.data])
    complete.value = !above.hasMore
    live.value = !below.hasMore
  })

  /** Inserts or updates messages. Those outside the loaded range are ignored, because they come with their page. */
  function show(rows: MessageWithFile[]) {
    const [first, last] = [oldest(), newest()]
    const within = rows.filter(row => !(first && !complete.value && isAfterMessage(first, row)) && !(last && !live.value && isAfterMessage(row, last)))
    parts.value = within.reduce(insertMessage, parts.value)
  }

  const showInterruptible = (rows: MessageWithFile[]) => show(rows.map(markInterrupted))

  /** Loads messages stored since the last check. Returns whether all are displayed. */
  async function loadNew() {
    await loading
    const rows = await findMessagesStoredAfter(peer, action, highestId, MAX_NEW_MESSAGES)
    if (rows.length < MAX_NEW_MESSAGES)
      showInterruptible(rows)
    else
      live.value = false
    highestId = rows.reduce((highest, { id }) => Math.max(highest, id), highestId)
    return live.value
  }

  /** Reloads some of the displayed messages, and removes those that no longer exist. */
  async function refresh(messageIds: number[]) {
    const shown = parts.value.flatMap(({ rows }) => rows).filter(({ id }) => id > 0)
    // Shows the end of a failed upload even if the database can't be read.
    show(shown.filter(row => messageIds.includes(row.messageId) && markInterrupted(row) !== row).map(markInterrupted))
    const rows = await getMsgs({ messageId: { in: messageIds } })
    const isMissing = (row: MessageWithFile) => messageIds.includes(row.messageId) && !rows.some(({ id }) => id === row.id)
    // The message may have got its id from the server meanwhile.
    const missing = shown.filter(isMissing)
    if (missing.length)
      rows.push(...await getMsgs({ id: { in: missing.map(({ id }) => id) } }))
    showInterruptible(rows.filter(row => shown.some(({ id }) => id === row.id)))
    parts.value = removeMessagesFrom(parts.value, row => row.id > 0 && isMissing(row))
  }

  const isLoaded = (row: NewMessage) => parts.value.some(({ rows }) => rows.some(one => messageKeyOf(one) === messageKeyOf(row)))

  /**
   * Displays a received message while it's still being stored. Replies wait until they are stored, because they need
   * the quoted message.
   */
  function preview(packet: SocketPacket) {
    if (loading || parseMessageTitle(packet.title).qt)
      return
    const row = createProvisionalMessage(packet)
    if (!isLoaded(row) && isSameChat(chatOf(row, useUser().user!.id), chat))
      show([{ ...row, id: -row.messageId, ...EMPTY_COLUMNS }])
  }

  /** Hides a message that is recalled while it's still being stored. For stored messages the database reports the change. */
  function withdraw({ messageId, action, sender }: Recall) {
    const row = parts.value.flatMap(({ rows }) => rows).find(one => one.id < 0 && one.messageId === messageId)
    if (row && sameId(row.sender, sender) && row.type === createChatKey(0, action).type)
      show([{ ...row, action, format: 0, content: RECALLED_TEXT }])
  }

  /** Displays a message that the user has just written, before it's stored. */
  function showNewOwnMessage(row: NewMessage) {
    if (live.value && !loading && !isLoaded(row))
      show([{ ...row, id: -row.messageId, ...EMPTY_COLUMNS }])
  }

  /** Replaces a new own message by the stored one, which can be quoted, deleted and recalled. */
  async function showStoredMessage(id: number) {
    await loading
    if (live.value)
      showInterruptible(await getMsgs({ id }))
    else
      await toNewest()
  }

  const newestTime = () => newest()?.timestamp ?? 0

  return { parts, complete, live, failed, older, newer, toNewest, openAt, show, loadNew, refresh, preview, withdraw, showNewOwnMessage, showStoredMessage, newestTime }
}

export type ChatHistoryState = ReturnType<typeof useChatHistory>
