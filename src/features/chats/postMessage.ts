import type { DeliveredMessage } from './findSentMessageOnServer'
import type { Id } from '@/common/ids'
import type { NewMessage } from '@/data/types'
import type { Database } from '@/db/database'
import { isRefusal } from '@/api/client'
import { sendGroupMsg, sendMsg } from '@/api/message'
import { forwardMentionToRobot } from '@/api/webhook'
import { createQueue } from '@/common/flow/createQueue'
import { BLOCKED_BY_PEER, NOT_A_FRIEND } from '@/common/messageRefusals'
import { chatReferenceOfMessage, formatChatKey } from '@/data/chats/chatReference'
import { updateChatWithOwnMessage } from '@/data/chats/conversations'
import { parseMessageTitleJson } from '@/data/content/messageTitle'
import { getMsg } from '@/data/messages/history'
import { updateMessageId, updateMessageState } from '@/data/messages/messages'
import { findEndedChatsAmong } from '@/data/messages/recipients'
import { findRobot } from '@/data/people/groups'
import { database } from '@/db/currentDatabase'
import { DatabaseClosed } from '@/db/database'
import { onAnyTableChanged } from '@/db/tableChanges'
import { emitAppEvent } from '@/frame/appEvents'
import { hint_text } from '@/frame/overlays'
import { waitForRetryDelayOrNetwork } from '@/frame/waitForRetryDelayOrNetwork'
import { retryEarlyReceipts } from '@/messaging/handling/unhandled'
import { sendingMessages } from '@/store/sendingMessages'
import { sendToWebhook } from '../webhooks/sendToWebhook'
import { SEND_FAILURE } from './failures'
import { findSentMessageOnServer } from './findSentMessageOnServer'
import { fileNamesOfMessage } from './media'
import { createMessageUploader } from './uploads'

/** How long an unsent message waits for a connection before it counts as failed */
const SEND_TIMEOUT_MS = 60_000
/**
 * How long an attempt to send waits for the response, which never comes if the phone has changed its network meanwhile
 */
const RESPONSE_TIMEOUT_MS = 15_000
/** Delay before the first retry; each further delay is twice as long, up to `MAX_RETRY_DELAY_MS`. */
const INITIAL_RETRY_DELAY_MS = 250
const MAX_RETRY_DELAY_MS = 4000
/**
 * Nobody can delete a message this soon after sending it, so the first attempt needn't check whether it still exists.
 */
const MIN_DELETION_MS = 100

export type PostedMessage = NewMessage & { id: number }

const FAILURE_OF_REFUSAL: Record<string, number> = {
  [BLOCKED_BY_PEER]: SEND_FAILURE.blocked,
  [NOT_A_FRIEND]: SEND_FAILURE.noFriend,
}

async function failureReasonOf(row: PostedMessage, error: unknown, db: Database): Promise<number> {
  if (!isRefusal(error))
    return SEND_FAILURE.sending
  // Not every server explains a refusal with these texts, but this device also knows whether the friendship has ended.
  const hasFriendshipEnded = async () => row.type === 'chat' && (await findEndedChatsAmong([chatReferenceOfMessage(row, db.userId)], db)).length > 0
  return FAILURE_OF_REFUSAL[error.message] ?? (await hasFriendshipEnded() ? SEND_FAILURE.noFriend : SEND_FAILURE.sending)
}

/** If a message mentions a robot of the group, forwards it to the robot's own web address. */
async function notifyRobot({ sender, title, content }: PostedMessage, messageId: Id, db: Database): Promise<void> {
  const [id] = parseMessageTitleJson(title).robotAt ?? []
  const robot = id === undefined ? undefined : await findRobot(id, sender, db)
  if (!robot || !/^https?:\/\//.test(robot.webhook))
    return
  const mention = { messageId, content: content.replace(`@${robot.name}`, '').replaceAll('\u00A0', '') }
  await sendToWebhook(robot.webhook, { uuid: robot.uuid, ...mention }, () => forwardMentionToRobot(robot.id, mention))
}

async function sendToServer({ uuid, type, sender, receiver, content, format, title }: PostedMessage): Promise<DeliveredMessage> {
  const message = { content, format, title: title || undefined, uuid }
  const attempt = { signal: AbortSignal.timeout(RESPONSE_TIMEOUT_MS), callerRetries: true }
  const { data, timestamp } = await (type === 'group' ? sendGroupMsg({ ...message, groupId: sender }, attempt) : sendMsg({ ...message, uid: receiver }, attempt))
  return { messageId: data, timestamp }
}

const exists = async ({ id }: PostedMessage, db: Database): Promise<boolean> => !!await getMsg({ id }, db)

/**
 * Rejects if the user has deleted the message: once sent, it couldn't be recalled, because it's missing on this device.
 */
async function ensureNotDeleted(row: PostedMessage, db: Database): Promise<void> {
  if (!await exists(row, db))
    throw new Error('the message was deleted before it was sent')
}

/**
 * Runs the upload of a message's files. Aborts it when the user deletes the message, so that the next message needn't
 * wait.
 */
async function abortWhenDeleted<Answer>(row: PostedMessage, db: Database, work: (signal: AbortSignal) => Promise<Answer>): Promise<Answer> {
  const abortController = new AbortController()
  const stopListening = onAnyTableChanged(tables => void (tables.has('Messages') && exists(row, db).catch(() => false).then(stillExists => stillExists || abortController.abort())))
  try {
    return await work(abortController.signal)
  }
  finally {
    stopListening()
  }
}

/** Repeats `attempt` until the server accepts or refuses, or the deadline has passed. */
async function retryUntilAnswered<Answer>(row: PostedMessage, attempt: (isFirst: boolean) => Promise<Answer>, deadline: number, db: Database, isFirst = true): Promise<Answer> {
  const startedAt = deadline - SEND_TIMEOUT_MS
  for (let retryDelay = INITIAL_RETRY_DELAY_MS; ; retryDelay = Math.min(retryDelay * 2, MAX_RETRY_DELAY_MS)) {
    // After an account change the message must not be sent in the new user's name.
    if (db.closed)
      throw new DatabaseClosed()
    if (performance.now() - startedAt > MIN_DELETION_MS)
      await ensureNotDeleted(row, db)
    try {
      return await attempt(isFirst)
    }
    catch (error) {
      if (isRefusal(error) || db.closed || performance.now() > deadline)
        throw error
      if (isFirst)
        hint_text('网络未连接，消息将在恢复后发送')
    }
    isFirst = false
    await waitForRetryDelayOrNetwork(retryDelay)
  }
}

/**
 * Used when the server refuses to search its history for a message that may have been delivered: the message is sent
 * again, and the server recognises a duplicate by its `uuid`.
 */
function ignoreRefusal(error: unknown): undefined {
  if (!isRefusal(error))
    throw error
}

async function resend(row: PostedMessage, db: Database): Promise<DeliveredMessage> {
  const deliveredMessage = await findSentMessageOnServer(row, db).catch(ignoreRefusal)
  if (deliveredMessage)
    return deliveredMessage
  await ensureNotDeleted(row, db)
  return sendToServer(row)
}

const sendWithRetry = (row: PostedMessage, deadline: number, db: Database): Promise<DeliveredMessage> =>
  retryUntilAnswered(row, isFirst => isFirst ? sendToServer(row) : resend(row, db), deadline, db, row.fail !== SEND_FAILURE.sending)

const notifyChat = (row: PostedMessage, changed: number[], db: Database) =>
  emitAppEvent('updateMessageList', { ...chatReferenceOfMessage(row, db.userId), changed })

async function markAsFailed(row: PostedMessage, error: unknown, db: Database): Promise<void> {
  sendingMessages.delete(row.uuid)
  if (db.closed)
    return
  try {
    await updateMessageState(row.id, 0, await failureReasonOf(row, error, db), db)
  }
  finally {
    // Even if the database is full and can't store the failure, the open chat must be notified: it sees in
    // `sendingMessages` that sending has ended.
    notifyChat(row, [row.messageId], db)
  }
}

let lastSentAt = 0
/**
 * Returns the server's time of the message that the user sent last, even if the database hasn't stored it yet. 0 if
 * none was sent since the app's start.
 */
export const lastSentTimeAcrossChats = (): number => lastSentAt

async function deliver(row: PostedMessage, deadline: number, db: Database): Promise<void> {
  try {
    const { messageId, timestamp } = await queueOf(row, db, 'messages')(() => sendWithRetry(row, deadline, db))
    lastSentAt = timestamp
    const storeResult = () => updateMessageId(messageId, row.id, timestamp, 0, SEND_FAILURE.nothing, db)
    // Tries again once, because the browser may have invalidated the database's files: a delivered message would be
    // displayed as failed.
    const movedIds = await storeResult().catch(storeResult)
    sendingMessages.delete(row.uuid)
    retryEarlyReceipts()
    notifyChat(row, [messageId, ...movedIds], db)
    notifyRobot(row, messageId, db).catch(error => console.debug('robot', error))
  }
  catch (error) {
    await markAsFailed(row, error, db)
  }
}

/**
 * Two queues for each chat: one for messages, so that they arrive in the order in which they were sent, and one for
 * uploading their files
 */
const queues = new WeakMap<Database, Map<string, ReturnType<typeof createQueue>>>()

function queueOf(row: PostedMessage, db: Database, what: 'messages' | 'files'): ReturnType<typeof createQueue> {
  const queuesByName = queues.get(db) ?? new Map<string, ReturnType<typeof createQueue>>()
  queues.set(db, queuesByName)
  const name = `${what} ${formatChatKey(chatReferenceOfMessage(row, db.userId))}`
  const queue = queuesByName.get(name) ?? createQueue()
  queuesByName.set(name, queue)
  return queue
}

/**
 * Uploads a message's files before sending it. Text messages don't wait for uploads, and a failed upload doesn't block
 * later messages.
 */
function deliverAfterFiles(row: PostedMessage, files: string[], db: Database): Promise<void> {
  const upload = createMessageUploader(row.uuid, files)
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

/**
 * Sends a stored message after uploading its files, saves the result and updates the open chat. Continues when the user
 * leaves the chat.
 */
export async function postMessage(row: PostedMessage): Promise<void> {
  if (sendingMessages.has(row.uuid))
    return
  const db = database()
  sendingMessages.add(row.uuid)
  const deadline = performance.now() + SEND_TIMEOUT_MS
  const files = fileNamesOfMessage(row)
  const delivered = files.length
    ? deliverAfterFiles(row, files, db)
    : deliver(row, deadline, db)
  await updateChatWithOwnMessage(row, db)
  await delivered
}
