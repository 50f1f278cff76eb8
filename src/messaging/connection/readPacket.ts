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

/** Packets without a valid numeric id can't be confirmed and are ignored. */
export const hasValidPacketId = ({ id }: SocketPacket): boolean =>
  id === undefined || id === null || id === '' || (typeof id !== 'object' && Number.isSafeInteger(Number(id)))

/** Normalises a packet: ids and texts become strings, invalid times become undefined. */
export const normalisePacket = (packet: SocketPacket): SocketPacket => ({
  ...packet,
  action: String(packet.action),
  title: toText(packet.title),
  content: toText(packet.content),
  timestamp: toTime(packet.createTime ?? packet.timestamp),
})
