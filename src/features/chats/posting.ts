import type { Taken } from './arrived'
import type { Id } from '@/common/ids'
import type { NewMessage } from '@/data/types'
import type { Database } from '@/db/engine'
import { isRefusal } from '@/api/client'
import { sendGroupMsg, sendMsg } from '@/api/message'
import { relayToRobot } from '@/api/webhook'
import { turns } from '@/common/flow/turns'
import { BLOCKED_BY_PEER, NOT_A_FRIEND } from '@/common/refusals'
import { chatCode, chatOf } from '@/data/chats/chatKind'
import { listOwn } from '@/data/chats/conversations'
import { readTitle } from '@/data/content/messageTitle'
import { getMsg } from '@/data/messages/history'
import { updateMessageId, updateMessageState } from '@/data/messages/messages'
import { goneAmong } from '@/data/messages/recipients'
import { findRobot } from '@/data/people/groups'
import { DatabaseClosed } from '@/db/engine'
import { database } from '@/db/session'
import { onWritten } from '@/db/written'
import { raise } from '@/frame/news'
import { nextChance } from '@/frame/nextChance'
import { hint_text } from '@/frame/overlays'
import { takeUpEarly } from '@/messaging/handling/unfinished'
import { tellWebhook } from '../webhooks/tellWebhook'
import { findArrived } from './arrived'
import { FAILED_BY } from './failures'
import { filesOf } from './media'
import { underWay } from './underWay'
import { prepareUpload } from './uploads'

/** What is written without a connection waits so long for one before it counts as failed. */
const PATIENCE_MS = 60_000
/** A request that was sent over a network that has gone never gets its answer: it is given up after this time. */
const LONGEST_ANSWER_MS = 15_000
/** The first pause between two tries; each is twice as long as the one before. */
const FIRST_PAUSE_MS = 250
const LONGEST_PAUSE_MS = 4000
/** So long after it was written down nobody has deleted a message yet. */
const MOMENT_MS = 100

export type PostedMessage = NewMessage & { id: number }

const REASONS: Record<string, number> = {
  [BLOCKED_BY_PEER]: FAILED_BY.blocked,
  [NOT_A_FRIEND]: FAILED_BY.noFriend,
}

async function reasonOf(row: PostedMessage, error: unknown, db: Database): Promise<number> {
  if (!isRefusal(error))
    return FAILED_BY.sending
  // Not every server says it in these words; that the friendship has ended is known here, too.
  const isOver = async () => row.type === 'chat' && (await goneAmong([chatOf(row, db.userId)], db)).length > 0
  return REASONS[error.message] ?? (await isOver() ? FAILED_BY.noFriend : FAILED_BY.sending)
}

/** A group's robot hears at its own address what was said to it. What it answers doesn't matter here. */
async function tellRobot({ sender, title, content }: PostedMessage, messageId: Id, db: Database): Promise<void> {
  const [id] = readTitle(title).robotAt ?? []
  const robot = id === undefined ? undefined : await findRobot(id, sender, db)
  if (!robot || !/^https?:\/\//.test(robot.webhook))
    return
  const said = { messageId, content: content.replace(`@${robot.name}`, '').replaceAll('\u00A0', '') }
  await tellWebhook(robot.webhook, { uuid: robot.uuid, ...said }, () => relayToRobot(robot.id, said))
}

async function send({ uuid, type, sender, receiver, content, format, title }: PostedMessage): Promise<Taken> {
  const letter = { content, format, title: title || undefined, uuid }
  const attempt = { signal: AbortSignal.timeout(LONGEST_ANSWER_MS), patient: true }
  const { data, timestamp } = await (type === 'group' ? sendGroupMsg({ ...letter, groupId: sender }, attempt) : sendMsg({ ...letter, uid: receiver }, attempt))
  return { messageId: data, timestamp }
}

const isKept = async ({ id }: PostedMessage, db: Database): Promise<boolean> => !!await getMsg({ id }, db)

/** Rejects when the user has deleted the message: once sent, it could no longer be recalled. */
async function ensureKept(row: PostedMessage, db: Database): Promise<void> {
  if (!await isKept(row, db))
    throw new Error('the message was deleted before it was sent')
}

/** Breaks off what travels for a message that the user deletes, or has to leave behind: the next one needn't wait for it. */
async function asLongAsKept<Answer>(row: PostedMessage, db: Database, work: (signal: AbortSignal) => Promise<Answer>): Promise<Answer> {
  const end = new AbortController()
  const unhear = onWritten(tables => void (tables.has('Messages') && isKept(row, db).catch(() => false).then(kept => kept || end.abort())))
  try {
    return await work(end.signal)
  }
  finally {
    unhear()
  }
}

/** Tries until the server has said yes or no, or the patience has ended. */
async function persist<Answer>(row: PostedMessage, attempt: (isFirst: boolean) => Promise<Answer>, until: number, db: Database, isFirst = true): Promise<Answer> {
  const begun = until - PATIENCE_MS
  for (let pause = FIRST_PAUSE_MS; ; pause = Math.min(pause * 2, LONGEST_PAUSE_MS)) {
    // The next user never speaks for this one.
    if (db.closed)
      throw new DatabaseClosed()
    if (performance.now() - begun > MOMENT_MS)
      await ensureKept(row, db)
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
    await nextChance(pause)
  }
}

/** A server that gives no answer on what has arrived is asked to take it again: it knows the message by its number. */
function unlessRefused(error: unknown): undefined {
  if (!isRefusal(error))
    throw error
}

async function sendAgain(row: PostedMessage, db: Database): Promise<Taken> {
  const arrived = await findArrived(row, db).catch(unlessRefused)
  if (arrived)
    return arrived
  await ensureKept(row, db)
  return send(row)
}

const bring = (row: PostedMessage, until: number, db: Database): Promise<Taken> =>
  persist(row, isFirst => isFirst ? send(row) : sendAgain(row, db), until, db, row.fail !== FAILED_BY.sending)

const tellWindows = (row: PostedMessage, changed: number[], db: Database) =>
  raise('updateMessageList', { ...chatOf(row, db.userId), changed })

async function fail(row: PostedMessage, error: unknown, db: Database): Promise<void> {
  underWay.delete(row.uuid)
  if (db.closed)
    return
  try {
    await updateMessageState(row.id, 0, await reasonOf(row, error, db), db)
  }
  finally {
    // Without room to store the failure, windows still learn from `underWay` that the sending has ended.
    tellWindows(row, [row.messageId], db)
  }
}

let lastTaken = 0
/** The server's time of the message that it took last: known before the store has it, and before the chat shows it. */
export const timeOfLastTaken = (): number => lastTaken

async function deliver(row: PostedMessage, until: number, db: Database): Promise<void> {
  try {
    const { messageId, timestamp } = await laneOf(row, db, 'messages')(() => bring(row, until, db))
    lastTaken = timestamp
    const moved = await updateMessageId(messageId, row.id, timestamp, 0, FAILED_BY.nothing, db)
    underWay.delete(row.uuid)
    takeUpEarly()
    tellWindows(row, [messageId, ...moved], db)
    tellRobot(row, messageId, db).catch(error => console.debug('robot', error))
  }
  catch (error) {
    await fail(row, error, db)
  }
}

/** The messages of a chat go out one after the other: two texts never change places, nor do two pictures. */
const lanes = new WeakMap<Database, Map<string, ReturnType<typeof turns>>>()

function laneOf(row: PostedMessage, db: Database, what: 'messages' | 'files'): ReturnType<typeof turns> {
  const ofDatabase = lanes.get(db) ?? new Map<string, ReturnType<typeof turns>>()
  lanes.set(db, ofDatabase)
  const name = `${what} ${chatCode(chatOf(row, db.userId))}`
  const lane = ofDatabase.get(name) ?? turns()
  ofDatabase.set(name, lane)
  return lane
}

/** What a message speaks of arrives before it. Texts don't wait for that, and a file that fails holds nobody up. */
function deliverAfterFiles(row: PostedMessage, files: string[], db: Database): Promise<void> {
  const upload = prepareUpload(row.uuid, files)
  return laneOf(row, db, 'files')(async () => {
    try {
      await asLongAsKept(row, db, signal => persist(row, () => upload(signal), performance.now() + PATIENCE_MS, db))
    }
    catch (error) {
      return fail(row, error, db)
    }
    await deliver(row, performance.now() + PATIENCE_MS, db)
  })
}

/**
 * Brings a stored message to the server, writes down how it went and tells the windows. It goes on when the one that
 * it was written in has been left.
 */
export async function postMessage(row: PostedMessage): Promise<void> {
  if (underWay.has(row.uuid))
    return
  const db = database()
  underWay.add(row.uuid)
  const until = performance.now() + PATIENCE_MS
  const files = filesOf(row)
  const delivered = files.length
    ? deliverAfterFiles(row, files, db)
    : deliver(row, until, db)
  await listOwn(row, db)
  await delivered
}
