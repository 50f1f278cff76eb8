import type { MessageTitle } from '@/api/packet'
import type { Id } from '@/common/ids'
import type { MessageRow, NewMessage } from '@/data/types'
import { ApiError } from '@/api/client'
import { sendGroupMsg, sendMsg } from '@/api/message'
import { readJson } from '@/common/json'
import { BLOCKED_BY_PEER, NOT_A_FRIEND } from '@/common/refusals'
import { chatOf } from '@/data/chatKind'
import { isReply } from '@/data/conversations'
import { findRobot } from '@/data/groups'
import { updateMessageId, updateMessageState } from '@/data/messages'
import { database } from '@/db/session'
import { raise } from '@/frame/news'
import { takeUpEarly } from '@/messaging/intake'
import { FAILED_BY } from './failures'

/** The latest try of each message whose answer is still awaited, by the message's name */
const tries = new Map<string, symbol>()

/** What isn't under way and says so was cut off by the end of the app. */
export const isUnderWay = ({ uuid }: Pick<MessageRow, 'uuid'>): boolean => tries.has(uuid)

/** After this the message counts as failed. An answer that comes later still counts. */
const PATIENCE_MS = 10_000

export type PostedMessage = NewMessage & { id: number }

const REASONS: Record<string, number> = {
  [BLOCKED_BY_PEER]: FAILED_BY.blocked,
  [NOT_A_FRIEND]: FAILED_BY.noFriend,
}

/** A group's robot hears at its own address what was said to it. What it answers doesn't matter here. */
async function tellRobot({ sender, title, content }: PostedMessage, messageId: Id, db: ReturnType<typeof database>): Promise<void> {
  const [id] = readJson<MessageTitle>(title)?.robotAt ?? []
  const robot = id === undefined ? undefined : await findRobot(id, sender, db)
  if (!robot || !/^https?:\/\//.test(robot.webhook))
    return
  await fetch(robot.webhook, {
    method: 'POST',
    credentials: 'omit',
    referrerPolicy: 'no-referrer',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ uuid: robot.uuid, messageId, content: content.replace(`@${robot.name}`, '').replaceAll('\u00A0', '') }),
  })
}

/**
 * Brings a stored message to the server, writes down how it went and tells the windows. It goes on when the one that
 * it was written in has been left. Sent again under its name, a message arrives once.
 */
export async function postMessage(row: PostedMessage): Promise<void> {
  const { id, uuid, type, sender, receiver, content, format, title } = row
  if (tries.has(uuid))
    return
  const own = Symbol(uuid)
  tries.set(uuid, own)
  const db = database()
  const tell = (messageId: number) => raise('updateMessageList', { ...chatOf(row, db.userId), changed: [messageId] })

  async function fail(error?: unknown) {
    if (tries.get(uuid) !== own || db.closed)
      return
    tries.delete(uuid)
    await updateMessageState(id, 0, REASONS[error instanceof ApiError ? error.message : ''] ?? FAILED_BY.sending, db)
    tell(row.messageId)
  }

  const patience = setTimeout(fail, PATIENCE_MS)
  const letter = { content, format, title: title || undefined, uuid }
  try {
    const { data, timestamp } = await (type === 'group' ? sendGroupMsg({ ...letter, groupId: sender }) : sendMsg({ ...letter, uid: receiver }))
    await updateMessageId(data, id, timestamp, 0, FAILED_BY.nothing, db)
    takeUpEarly()
    tries.delete(uuid)
    tell(data)
    await isReply({ ...row, messageId: data, timestamp }, db)
    tellRobot(row, data, db).catch(error => console.debug('robot', error))
  }
  catch (error) {
    await fail(error)
  }
  finally {
    clearTimeout(patience)
  }
}
