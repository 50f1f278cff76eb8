import type { MessageTitle, SocketPacket } from '@/api/packet'
import { readJson } from '@/common/json'

/** The ids that an event lists, joined by commas */
export const idsIn = ({ content }: SocketPacket): number[] => (content ?? '').split(',').map(Number).filter(Boolean)

/** The people that an event names, by user id */
export const peopleIn = ({ content }: SocketPacket): [id: number, name: string][] =>
  Object.entries(readJson<Record<string, string>>(content) ?? {})
    .map(([id, name]): [number, string] => [Number(id), String(name)])
    .sort(([one], [other]) => one - other)

/** Who did it */
export const actorIn = ({ title }: SocketPacket): string => readJson<MessageTitle>(title)?.name || '未知'
