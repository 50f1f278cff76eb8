import type { SocketPacket } from '@/wire/packet'
import { readJson } from '@/common/json'
import { IN_LIST, list } from '@/db/conditions'
import { InboxTable } from '@/db/inboxTable'
import { insertNew } from '@/db/records'
import { database } from '@/db/session'

/** A second delivery comes within days, when the phone is back on the network. */
const KEPT_MS = 7 * 86_400_000

const keysOf = (packets: SocketPacket[]) => packets.filter(({ id }) => id).map(({ id, action }) => [Number(id), String(action)])

/** Writes packets down before the server may forget them. Without a number they can neither be confirmed nor come again. */
export async function keepPackets(packets: SocketPacket[]): Promise<void> {
  const createtime = Date.now()
  await insertNew(InboxTable, packets.filter(({ id }) => id).map(packet => ({
    messageId: packet.id,
    action: packet.action,
    packet: JSON.stringify(packet),
    handled: 0,
    createtime,
  })))
}

/** Those that haven't been handled yet, each once */
export async function unhandled(packets: SocketPacket[]): Promise<SocketPacket[]> {
  const handled = await database().all<{ messageId: number, action: string }>(
    `SELECT messageId, action FROM Inbox WHERE messageId ${IN_LIST} AND handled = 1`,
    [list(keysOf(packets).map(([id]) => id))],
  )
  const known = new Set(handled.map(({ messageId, action }) => `${messageId} ${action}`))
  return packets.filter(({ id, action }) => !id || (!known.has(`${id} ${action}`) && known.add(`${id} ${action}`)))
}

/** From now on a second delivery changes nothing, not even when the user has deleted the message. */
export async function markHandled(packets: SocketPacket[]): Promise<void> {
  const createtime = Date.now()
  await database().batch([{
    sql: `INSERT INTO Inbox (messageId, action, packet, handled, createtime) VALUES (?, ?, '', 1, ?)
      ON CONFLICT (messageId, action) DO UPDATE SET handled = 1, packet = '', createtime = excluded.createtime`,
    rows: keysOf(packets).map(key => [...key, createtime]),
  }])
}

/** For packets that the server wants to keep */
export async function dropPackets(packets: SocketPacket[]): Promise<void> {
  await database().batch([{ sql: 'DELETE FROM Inbox WHERE messageId = ? AND action = ? AND handled = 0', rows: keysOf(packets) }])
}

/** What was written down and not handled, oldest first */
export async function leftPackets(): Promise<SocketPacket[]> {
  const rows = await database().all<{ packet: string }>('SELECT packet FROM Inbox WHERE handled = 0 ORDER BY id')
  return rows.flatMap(({ packet }) => readJson<SocketPacket>(packet) ?? [])
}

/** Forgets what was handled long ago. */
export async function tidyInbox(): Promise<void> {
  await database().run('DELETE FROM Inbox WHERE handled = 1 AND createtime < ?', [Date.now() - KEPT_MS])
}
