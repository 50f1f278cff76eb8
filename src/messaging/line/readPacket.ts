import type { SocketPacket } from '@/wire/packet'

/** The latest time that a date can hold */
const LAST_MS = 8.64e15

function toText(value: unknown): string {
  if (value === null || value === undefined)
    return ''
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}

function toTime(value: unknown): number | undefined {
  const time = Number(value)
  return time > 0 && time <= LAST_MS ? time : undefined
}

/** One whose number is none can be neither told from another nor confirmed: it is no packet. */
export const isPacket = ({ id }: SocketPacket): boolean =>
  id === undefined || id === null || id === '' || (typeof id !== 'object' && Number.isSafeInteger(Number(id)))

/** A packet as everything behind relies on it: an id may come as a number, a record as itself, a time as nothing. */
export const readPacket = (packet: SocketPacket): SocketPacket => ({
  ...packet,
  action: String(packet.action),
  title: toText(packet.title),
  content: toText(packet.content),
  timestamp: toTime(packet.createTime ?? packet.timestamp),
})
