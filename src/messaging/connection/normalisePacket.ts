import type { SocketPacket } from '@/wire/packet'

/** The latest timestamp that `Date` supports */
const MAX_TIMESTAMP = 8.64e15

function toText(value: unknown): string {
  if (value === null || value === undefined)
    return ''
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}

function toTime(value: unknown): number | undefined {
  const time = Number(value)
  return time > 0 && time <= MAX_TIMESTAMP ? time : undefined
}

/** Whether the id is a number, or missing as in transient packets. Packets with any other id are ignored. */
export const hasValidOrNoId = ({ id }: SocketPacket): boolean =>
  id === undefined || id === null || id === '' || (typeof id !== 'object' && Number.isSafeInteger(Number(id)))

/** Makes action, title and content strings. The timestamp becomes a number, or undefined if it is invalid. */
export const normalisePacket = (packet: SocketPacket): SocketPacket => ({
  ...packet,
  action: String(packet.action),
  title: toText(packet.title),
  content: toText(packet.content),
  timestamp: toTime(packet.createTime ?? packet.timestamp),
})
