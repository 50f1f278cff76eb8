import type { MessageChunk } from './messageChunks'
import type { Id } from '@/common/ids'
import type { Recall } from '@/data/messages/receive'
import type { MessageWithFile, NewMessage } from '@/data/types'
import type { SocketPacket } from '@/wire/packet'
import { ref, shallowRef } from 'vue'
import { sameId } from '@/common/ids'
import { chatReferenceOfMessage, createChatReference, isSameChat } from '@/data/chats/chatReference'
import { parseMessageTitleJson } from '@/data/content/messageTitle'
import { findMessagesAfterLocalId, findMessagesWhere, GetMessageList, getMsg } from '@/data/messages/history'
import { stableMessageKeyOf } from '@/data/messages/messageKey'
import { createTemporaryReceivedRow } from '@/data/messages/messageRow'
import { RECALLED_TEXT } from '@/data/messages/messages'
import { isOwnMessage } from '@/data/people/authors'
import { SEND_FAILURE } from '@/features/chats/failures'
import { isBeingSent } from '@/store/sendingMessages'
import { useUser } from '@/store/user'
import { createMessageChunk, insertMessage, isAfterMessage, removeMessagesFromChunks } from './messageChunks'

const PAGE_SIZE = 30
/** If at least this many new messages arrive at once, they are loaded page by page while scrolling. */
const MAX_NEW_MESSAGES = 60

/** Marks a message as failed if sending it was interrupted by closing the app, so that it can be sent again. */
const markInterrupted = (row: MessageWithFile): MessageWithFile =>
  row.loading === 1 && isOwnMessage(row) && !isBeingSent(row) ? { ...row, loading: 0, fail: SEND_FAILURE.sending } : row

/** Values for columns that only the database fills, because messages are displayed before they are stored */
const EMPTY_COLUMNS = { backMsg: '', backFormat: -1, updatetime: -1, Chatappendixsid: null, Chatappendixsuuid: null, Chatappendixscontent: null }

/** Loads the messages of a chat for display. The loaded ones are a range without gaps, sorted by the server's time. */
export function useChatHistory(peer: Id, action: Id) {
  const chat = createChatReference(peer, action)
  const chunks = shallowRef<MessageChunk[]>([])
  /** Whether the oldest message of the chat is loaded */
  const complete = ref(false)
  /** Whether the newest message of the chat is loaded */
  const live = ref(true)
  const failed = ref(false)
  let loading: Promise<void> | undefined
  /** The highest database id loaded so far; messages with higher ids are new. */
  let highestId = 0

  const oldest = () => chunks.value[0]?.rows[0]
  const newest = () => chunks.value.at(-1)?.rows.at(-1)

  /**
   * Creates a chunk from a page of messages, which the database returns newest first; no chunk for an empty page.
   */
  function toChunks(page: MessageWithFile[]) {
    highestId = page.reduce((highest, { id }) => Math.max(highest, id), highestId)
    return page.length ? [createMessageChunk(page.reverse().map(markInterrupted))] : []
  }

  function runLoad(work: () => Promise<void>): Promise<void> {
    failed.value = false
    loading ??= work().catch((error) => {
      console.error('history', error)
      failed.value = true
    }).finally(() => loading = undefined)
    return loading
  }

  const loadOlder = () => runLoad(async () => {
    if (complete.value)
      return
    const { data, hasMore: more } = await GetMessageList(peer, action, { before: oldest(), limit: PAGE_SIZE })
    chunks.value = [...toChunks(data), ...chunks.value]
    complete.value = !more
  })

  const loadNewer = () => runLoad(async () => {
    if (live.value)
      return
    const { data, hasMore: more } = await GetMessageList(peer, action, { after: newest(), limit: PAGE_SIZE })
    chunks.value = [...chunks.value, ...toChunks(data)]
    live.value = !more
  })

  /** Replaces the loaded messages by the newest page of the chat. */
  const loadNewest = () => runLoad(async () => {
    const { data, hasMore: more } = await GetMessageList(peer, action, { limit: PAGE_SIZE })
    chunks.value = toChunks(data)
    complete.value = !more
    live.value = true
  })

  /** Loads the messages around the given one, or the newest ones if it no longer exists. */
  const loadAround = (id: number) => runLoad(async () => {
    const target = await getMsg({ id })
    const exists = target && isSameChat(chatReferenceOfMessage(target, useUser().user!.id), chat)
    const [above, below] = await Promise.all([
      GetMessageList(peer, action, { before: exists ? target : undefined, limit: PAGE_SIZE }),
      exists ? GetMessageList(peer, action, { after: target, limit: PAGE_SIZE }) : { data: [], hasMore: false },
    ])
    chunks.value = toChunks([...below.data, ...exists ? [target] : [], ...above.data])
    complete.value = !above.hasMore
    live.value = !below.hasMore
  })

  /** Inserts or updates messages. Ignores those outside the loaded range, which are loaded with their page later. */
  function show(rows: MessageWithFile[]) {
    const [first, last] = [oldest(), newest()]
    const within = rows.filter(row => !(first && !complete.value && isAfterMessage(first, row)) && !(last && !live.value && isAfterMessage(row, last)))
    chunks.value = within.reduce(insertMessage, chunks.value)
  }

  const showInterruptible = (rows: MessageWithFile[]) => show(rows.map(markInterrupted))

  /**
   * Displays the messages stored since the last check, unless there are too many. Returns whether the newest one is
   * loaded.
   */
  async function loadNew() {
    await loading
    const rows = await findMessagesAfterLocalId(peer, action, highestId, MAX_NEW_MESSAGES)
    if (rows.length < MAX_NEW_MESSAGES)
      showInterruptible(rows)
    else
      live.value = false
    highestId = rows.reduce((highest, { id }) => Math.max(highest, id), highestId)
    return live.value
  }

  /** Reads the given messages again if they are displayed, and removes those that no longer exist. */
  async function refresh(messageIds: number[]) {
    const shown = chunks.value.flatMap(({ rows }) => rows).filter(({ id }) => id > 0)
    // Shows that sending has failed even if the database can't be read.
    show(shown.filter(row => messageIds.includes(row.messageId) && markInterrupted(row) !== row).map(markInterrupted))
    const rows = await findMessagesWhere({ messageId: { in: messageIds } })
    const isMissing = (row: MessageWithFile) => messageIds.includes(row.messageId) && !rows.some(({ id }) => id === row.id)
    // Searches by the local id, too: the server may have given the message another `messageId` meanwhile.
    const missing = shown.filter(isMissing)
    if (missing.length)
      rows.push(...await findMessagesWhere({ id: { in: missing.map(({ id }) => id) } }))
    showInterruptible(rows.filter(row => shown.some(({ id }) => id === row.id)))
    chunks.value = removeMessagesFromChunks(chunks.value, row => row.id > 0 && isMissing(row))
  }

  const isLoaded = (row: NewMessage) => chunks.value.some(({ rows }) => rows.some(one => stableMessageKeyOf(one) === stableMessageKeyOf(row)))

  /**
   * Displays a received message while it's still being stored. Replies wait until they are stored, because they need
   * the quoted message.
   */
  function showArrivingMessage(packet: SocketPacket) {
    if (loading || parseMessageTitleJson(packet.title).qt)
      return
    const row = createTemporaryReceivedRow(packet)
    if (!isLoaded(row) && isSameChat(chatReferenceOfMessage(row, useUser().user!.id), chat))
      show([{ ...row, id: -row.messageId, ...EMPTY_COLUMNS }])
  }

  /**
   * Shows a notice instead of a message that is recalled while it's still being stored. For stored messages the
   * database reports the change.
   */
  function showRecall({ messageId, action, sender }: Recall) {
    const row = chunks.value.flatMap(({ rows }) => rows).find(one => one.id < 0 && one.messageId === messageId)
    if (row && sameId(row.sender, sender) && row.type === createChatReference(0, action).type)
      show([{ ...row, action, format: 0, content: RECALLED_TEXT }])
  }

  /** Displays a message that the user has just written, before it's stored. */
  function showNewOwnMessage(row: NewMessage) {
    if (live.value && !loading && !isLoaded(row))
      show([{ ...row, id: -row.messageId, ...EMPTY_COLUMNS }])
  }

  /**
   * Displays the stored version of a message that the user has just written; only this can be quoted, deleted and
   * recalled. If the newest messages aren't loaded, loads them, including this one.
   */
  async function showStoredMessage(id: number) {
    await loading
    if (live.value)
      showInterruptible(await findMessagesWhere({ id }))
    else
      await loadNewest()
  }

  const newestTime = () => newest()?.timestamp ?? 0

  return { chunks, complete, live, failed, loadOlder, loadNewer, loadNewest, loadAround, show, loadNew, refresh, showArrivingMessage, showRecall, showNewOwnMessage, showStoredMessage, newestTime }
}

export type ChatHistoryState = ReturnType<typeof useChatHistory>
