import type { SocketPacket } from './types'
import { readJson } from '@/common/json'
import { IN_LIST, list } from '@/db/conditions'
import { InboxTable } from '@/db/inboxTable'
import { insertNew } from '@/db/records'
import { database } from '@/db/session'

/** A second delivery comes within days, when the phone is back on the network. */
const KEPT_MS = 7 * 86_400_000

const keysOf = (packets: SocketPacket[]) => packets.filter(({ id }) => id).map(({ id, action }) => [Number(id), String(action)])

/** Writes packets down before the server may forget them. Answers those that haven't been handled yet, each once. */
export async function keepPackets(packets: SocketPacket[]): Promise<SocketPacket[]> {
  const db = database()
  // Without a number a packet can neither be confirmed nor come again.
  const numbered = packets.filter(({ id }) => id)
  if (!numbered.length)
    return packets
  const createtime = Date.now()
  const [, handled] = await Promise.all([
    insertNew(InboxTable, numbered.map(packet => ({
      messageId: packet.id,
      action: packet.action,
      packet: JSON.stringify(packet),
      handled: 0,
      createtime,
    })), db),
    db.all<{ messageId: number, action: string }>(
      `SELECT messageId, action FROM Inbox WHERE messageId ${IN_LIST} AND handled = 1`,
      [list(numbered.map(({ id }) => Number(id)))],
    ),
  ])
  const known = new Set(handled.map(({ messageId, action }) => `${messageId} ${action}`))
  return packets.filter(({ id, action }) => !id || (!known.has(`${id} ${action}`) && known.add(`${id} ${action}`)))
}

export async function markHandled(packets: SocketPacket[]): Promise<void> {
  await database().batch([{ sql: `UPDATE Inbox SET handled = 1, packet = '' WHERE messageId = ? AND action = ?`, rows: keysOf(packets) }])
}

/** For packets that the server wants to keep */
export async function dropPackets(packets: SocketPacket[]): Promise<void> {
  await database().batch([{ sql: 'DELETE FROM Inbox WHERE messageId = ? AND action = ?', rows: keysOf(packets) }])
}

/** What was written down and not handled, oldest first */
export async function leftPackets(): Promise<SocketPacket[]> {
  const rows = await database().all<{ packet: string }>('SELECT packet FROM Inbox WHERE handled = 0 ORDER BY id')
  return rows.flatMap(({ packet }) => readJson<SocketPacket>(packet) ?? [])
}

export async function tidyInbox(): Promise<void> {
  await database().run('DELETE FROM Inbox WHERE createtime < ?', [Date.now() - KEPT_MS])
}
