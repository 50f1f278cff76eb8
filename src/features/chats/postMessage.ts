import type { DeliveredMessage } from './findDeliveredMessage'
import type { Id } from '@/common/ids'
import type { NewMessage } from '@/data/types'
import type { Database } from '@/db/database'
import { isRefusal } from '@/api/client'
import { sendGroupMsg, sendMsg } from '@/api/message'
import { forwardToRobot } from '@/api/webhook'
import { createQueue } from '@/common/flow/createQueue'
import { BLOCKED_BY_PEER, NOT_A_FRIEND } from '@/common/messageRefusals'
import { chatOf, formatChatKey } from '@/data/chats/chatKind'
import { showOwnMessageInList } from '@/data/chats/conversations'
import { parseMessageTitle } from '@/data/content/messageTitle'
import { getMsg } from '@/data/messages/history'
import { updateMessageId, updateMessageState } from '@/data/messages/messages'
import { findEndedAmong } from '@/data/messages/recipients'
import { findRobot } from '@/data/people/groups'
import { database } from '@/db/currentDatabase'
import { DatabaseClosed } from '@/db/database'
import { onTablesChanged } from '@/db/tableChanges'
import { emitAppEvent } from '@/frame/appEvents'
import { hint_text } from '@/frame/overlays'
import { waitForNetworkOrTimeout } from '@/frame/waitForNetwork'
import { retryEarlyReceipts } from '@/messaging/handling/unhandled'
import { sendToWebhook } from '../webhooks/sendToWebhook'
import { FAILURE } from './failures'
import { findDeliveredMessage } from './findDeliveredMessage'
import { filesOfMessage } from './media'
import { sendingMessages } from './sendingMessages'
import { prepareUpload } from './uploads'

/** How long an unsent message waits for a connection before it counts as failed */
const SEND_TIMEOUT_MS = 60_000
/** How long to wait for a response, which never comes if the network changed meanwhile */
const RESPONSE_TIMEOUT_MS = 15_000
/** Delay before the first retry; it doubles with each further one. */
const INITIAL_RETRY_DELAY_MS = 250
const MAX_RETRY_DELAY_MS = 4000
/** The user can't have deleted a message sooner than this, so no check is needed. */
const MIN_DELETION_MS = 100

export type PostedMessage = NewMessage & { id: number }

const FAILURE_OF_REFUSAL: Record<string, number> = {
  [BLOCKED_BY_PEER]: FAILURE.blocked,
  [NOT_A_FRIEND]: FAILURE.noFriend,
}

async function failureReasonOf(row: PostedMessage, error: unknown, db: Database): Promise<number> {
  if (!isRefusal(error))
    return FAILURE.sending
  // Not every server sends these texts, but this device also knows whether the friendship has ended.
  const isOver = async () => row.type === 'chat' && (await findEndedAmong([chatOf(row, db.userId)], db)).length > 0
  return FAILURE_OF_REFUSAL[error.message] ?? (await isOver() ? FAILURE.noFriend : FAILURE.sending)
}

/** Forwards a message that mentions a group's robot to the robot's own web address. Its response doesn't matter. */
async function notifyRobot({ sender, title, content }: PostedMessage, messageId: Id, db: Database): Promise<void> {
  const [id] = parseMessageTitle(title).robotAt ?? []
  const robot = id === undefined ? undefined : await findRobot(id, sender, db)
  if (!robot || !/^https?:\/\//.test(robot.webhook))
    return
  const mention = { messageId, content: content.replace(`@${robot.name}`, '').replaceAll('\u00A0', '') }
  await sendToWebhook(robot.webhook, { uuid: robot.uuid, ...mention }, () => forwardToRobot(robot.id, mention))
}

async function send({ uuid, type, sender, receiver, content, format, title }: PostedMessage): Promise<DeliveredMessage> {
  const message = { content, format, title: title || undefined, uuid }
  const attempt = { signal: AbortSignal.timeout(RESPONSE_TIMEOUT_MS), callerRetries: true }
  const { data, timestamp } = await (type === 'group' ? sendGroupMsg({ ...message, groupId: sender }, attempt) : sendMsg({ ...message, uid: receiver }, attempt))
  return { messageId: data, timestamp }
}

const exists = async ({ id }: PostedMessage, db: Database): Promise<boolean> => !!await getMsg({ id }, db)

/** Rejects if the user has deleted the message: once sent, it could no longer be recalled. */
async function ensureNotDeleted(row: PostedMessage, db: Database): Promise<void> {
  if (!await exists(row, db))
    throw new Error('the message was deleted before it was sent')
}

/** Aborts the upload when the user deletes the message or signs out, so that the next message needn't wait. */
async function abortWhenDeleted<Answer>(row: PostedMessage, db: Database, work: (signal: AbortSignal) => Promise<Answer>): Promise<Answer> {
  const end = new AbortController()
  const stopListening = onTablesChanged(tables => void (tables.has('Messages') && exists(row, db).catch(() => false).then(kept => kept || end.abort())))
  try {
    return await work(end.signal)
  }
  finally {
    stopListening()
  }
}

/** Retries until the server accepts or refuses, or `until` has passed. */
async function retryUntilAnswered<Answer>(row: PostedMessage, attempt: (isFirst: boolean) => Promise<Answer>, until: number, db: Database, isFirst = true): Promise<Answer> {
  const startedAt = until - SEND_TIMEOUT_MS
  for (let pause = INITIAL_RETRY_DELAY_MS; ; pause = Math.min(pause * 2, MAX_RETRY_DELAY_MS)) {
    // After an account change the message must not be sent in the new user's name.
    if (db.closed)
      throw new DatabaseClosed()
    if (performance.now() - startedAt > MIN_DELETION_MS)
      await ensureNotDeleted(row, db)
    try {
      return await attempt(isFirst)
    }
    catch (error) {
      if (isRefusal(error) || db.closed || performance.now() > until)
        throw error
      if (isFirst)
        hint_text('网络未连接，消息将在恢复后发送')
    }
    isFirst = false
    await waitForNetworkOrTimeout(pause)
  }
}

/** If the search for a delivered message is refused, sends it again: the server recognises its `uuid`. */
function ignoreRefusal(error: unknown): undefined {
  if (!isRefusal(error))
    throw error
}

async function resend(row: PostedMessage, db: Database): Promise<DeliveredMessage> {
  const arrived = await findDeliveredMessage(row, db).catch(ignoreRefusal)
  if (arrived)
    return arrived
  await ensureNotDeleted(row, db)
  return send(row)
}

const sendWithRetry = (row: PostedMessage, until: number, db: Database): Promise<DeliveredMessage> =>
  retryUntilAnswered(row, isFirst => isFirst ? send(row) : resend(row, db), until, db, row.fail !== FAILURE.sending)

const notifyChat = (row: PostedMessage, changed: number[], db: Database) =>
  emitAppEvent('updateMessageList', { ...chatOf(row, db.userId), changed })

async function markAsFailed(row: PostedMessage, error: unknown, db: Database): Promise<void> {
  sendingMessages.delete(row.uuid)
  if (db.closed)
    return
  try {
    await updateMessageState(row.id, 0, await failureReasonOf(row, error, db), db)
  }
  finally {
    // Even if the database is full and can't store the failure, the open chat learns from `sendingMessages` that
    // sending has ended.
    notifyChat(row, [row.messageId], db)
  }
}

let lastSentAt = 0
/** The server's time of the message sent last, available before the database has stored it */
export const timeOfLastSentMessage = (): number => lastSentAt

async function deliver(row: PostedMessage, until: number, db: Database): Promise<void> {
  try {
    const { messageId, timestamp } = await queueOf(row, db, 'messages')(() => sendWithRetry(row, until, db))
    lastSentAt = timestamp
    const moved = await updateMessageId(messageId, row.id, timestamp, 0, FAILURE.nothing, db)
    sendingMessages.delete(row.uuid)
    retryEarlyReceipts()
    notifyChat(row, [messageId, ...moved], db)
    notifyRobot(row, messageId, db).catch(error => console.debug('robot', error))
  }
  catch (error) {
    await markAsFailed(row, error, db)
  }
}

/** One queue for each chat, so that its messages arrive in the order in which they were sent; files have a separate one. */
const queues = new WeakMap<Database, Map<string, ReturnType<typeof createQueue>>>()

function queueOf(row: PostedMessage, db: Database, what: 'messages' | 'files'): ReturnType<typeof createQueue> {
  const ofDatabase = queues.get(db) ?? new Map<string, ReturnType<typeof createQueue>>()
  queues.set(db, ofDatabase)
  const name = `${what} ${formatChatKey(chatOf(row, db.userId))}`
  const queue = ofDatabase.get(name) ?? createQueue()
  ofDatabase.set(name, queue)
  return queue
}

/**
 * Uploads a message's files before sending it. Text messages don't wait for uploads, and a failed upload doesn't block
 * later messages.
 */
function deliverAfterFiles(row: PostedMessage, files: string[], db: Database): Promise<void> {
  const upload = prepareUpload(row.uuid, files)
  return queueOf(row, db, 'files')(async () => {
    try {
      await abortWhenDeleted(row, db, signal => retryUntilAnswered(row, () => upload(signal), performance.now() + SEND_TIMEOUT_MS, db))
    }
    catch (error) {
      return markAsFailed(row, error, db)
    }
    await deliver(row, performance.now() + SEND_TIMEOUT_MS, db)
  })
}

/** Sends a stored message, saves the result and updates the open chat. Continues when the user leaves the chat. */
export async function postMessage(row: PostedMessage): Promise<void> {
  if (sendingMessages.has(row.uuid))
    return
  const db = database()
  sendingMessages.add(row.uuid)
  const until = performance.now() + SEND_TIMEOUT_MS
  const files = filesOfMessage(row)
  const delivered = files.length
    ? deliverAfterFiles(row, files, db)
    : deliver(row, until, db)
  await showOwnMessageInList(row, db)
  await delivered
}
