import type { SocketPacket } from '@/wire/packet'
import { readJson } from '@/common/json'
import { IN_LIST, toJsonList } from '@/db/conditions'
import { database } from '@/db/currentDatabase'
import { InboxTable } from '@/db/inboxTable'
import { insertIfNew } from '@/db/queries'

/** The server redelivers packets within days, once the phone is online again. */
const MAX_AGE_MS = 7 * 86_400_000

const keysOf = (packets: SocketPacket[]) => packets.filter(({ id }) => id).map(({ id, action }) => [Number(id), String(action)])

/** Saves packets before they are confirmed. Those without an id can't be confirmed or redelivered. */
export async function savePackets(packets: SocketPacket[]): Promise<void> {
  const createtime = Date.now()
  await insertIfNew(InboxTable, packets.filter(({ id }) => id).map(packet => ({
    messageId: packet.id,
    action: packet.action,
    packet: JSON.stringify(packet),
    handled: 0,
    createtime,
  })))
}

/** Filters out packets that have been handled already, and duplicates. */
export async function filterUnhandled(packets: SocketPacket[]): Promise<SocketPacket[]> {
  const handled = await database().all<{ messageId: number, action: string }>(
    `SELECT messageId, action FROM Inbox WHERE messageId ${IN_LIST} AND handled = 1`,
    [toJsonList(keysOf(packets).map(([id]) => id))],
  )
  const known = new Set(handled.map(({ messageId, action }) => `${messageId} ${action}`))
  return packets.filter(({ id, action }) => !id || (!known.has(`${id} ${action}`) && known.add(`${id} ${action}`)))
}

/** Marks packets as handled, so that redeliveries have no effect, even after the user has deleted the message. */
export async function markHandled(packets: SocketPacket[]): Promise<void> {
  const createtime = Date.now()
  await database().batch([{
    sql: `INSERT INTO Inbox (messageId, action, packet, handled, createtime) VALUES (?, ?, '', 1, ?)
      ON CONFLICT (messageId, action) DO UPDATE SET handled = 1, packet = '', createtime = excluded.createtime`,
    rows: keysOf(packets).map(key => [...key, createtime]),
  }])
}

/** Deletes packets that the server refused to confirm and therefore keeps. */
export async function deletePackets(packets: SocketPacket[]): Promise<void> {
  await database().batch([{ sql: 'DELETE FROM Inbox WHERE messageId = ? AND action = ? AND handled = 0', rows: keysOf(packets) }])
}

/** Saved packets that haven't been handled, oldest first */
export async function findUnhandledPackets(): Promise<SocketPacket[]> {
  const rows = await database().all<{ packet: string }>('SELECT packet FROM Inbox WHERE handled = 0 ORDER BY id')
  return rows.flatMap(({ packet }) => readJson<SocketPacket>(packet) ?? [])
}

/** Deletes old records of handled packets. */
export async function cleanUpInbox(): Promise<void> {
  await database().run('DELETE FROM Inbox WHERE handled = 1 AND createtime < ?', [Date.now() - MAX_AGE_MS])
}
