import type { SocketPacket } from '@/wire/packet'
import { tryParseJson } from '@/common/json'
import { IN_LIST, toJsonList } from '@/db/conditions'
import { database } from '@/db/currentDatabase'
import { InboxTable } from '@/db/inboxTable'
import { insertMissingRows } from '@/db/queries'

/** How long handled packets are remembered, because the server may deliver them again days later */
const MAX_AGE_MS = 7 * 86_400_000

const keysOf = (packets: SocketPacket[]) => packets.filter(({ id }) => id).map(({ id, action }) => [Number(id), String(action)])

/** Saves packets before they are confirmed. Those without an id are skipped: they are never delivered again. */
export async function savePacketsToInbox(packets: SocketPacket[]): Promise<void> {
  const createtime = Date.now()
  await insertMissingRows(InboxTable, packets.filter(({ id }) => id).map(packet => ({
    messageId: packet.id,
    action: packet.action,
    packet: JSON.stringify(packet),
    handled: 0,
    createtime,
  })))
}

/** Filters out packets that have been handled already, and duplicates. */
export async function filterUnhandledPackets(packets: SocketPacket[]): Promise<SocketPacket[]> {
  const handled = await database().all<{ messageId: number, action: string }>(
    `SELECT messageId, action FROM Inbox WHERE messageId ${IN_LIST} AND handled = 1`,
    [toJsonList(keysOf(packets).map(([id]) => id))],
  )
  const handledKeys = new Set(handled.map(({ messageId, action }) => `${messageId} ${action}`))
  return packets.filter(({ id, action }) => !id || (!handledKeys.has(`${id} ${action}`) && handledKeys.add(`${id} ${action}`)))
}

/** Marks packets as handled, so that redeliveries have no effect, even after the user has deleted the message. */
export async function markPacketsHandled(packets: SocketPacket[]): Promise<void> {
  const createtime = Date.now()
  await database().batch([{
    sql: `INSERT INTO Inbox (messageId, action, packet, handled, createtime) VALUES (?, ?, '', 1, ?)
      ON CONFLICT (messageId, action) DO UPDATE SET handled = 1, packet = '', createtime = excluded.createtime`,
    rows: keysOf(packets).map(key => [...key, createtime]),
  }])
}

/** Deletes saved packets whose confirmation has failed: the server keeps these and delivers them again. */
export async function deletePacketsAwaitingRedelivery(packets: SocketPacket[]): Promise<void> {
  await database().batch([{ sql: 'DELETE FROM Inbox WHERE messageId = ? AND action = ? AND handled = 0', rows: keysOf(packets) }])
}

/** Saved packets that haven't been handled, oldest first */
export async function findUnhandledPackets(): Promise<SocketPacket[]> {
  const rows = await database().all<{ packet: string }>('SELECT packet FROM Inbox WHERE handled = 0 ORDER BY id')
  return rows.flatMap(({ packet }) => tryParseJson<SocketPacket>(packet) ?? [])
}

/** Deletes the records of packets that were handled more than a week ago. */
export async function deleteOldHandledPackets(): Promise<void> {
  await database().run('DELETE FROM Inbox WHERE handled = 1 AND createtime < ?', [Date.now() - MAX_AGE_MS])
}
