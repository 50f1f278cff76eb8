import type { SocketPacket } from '@/wire/packet'
import { plainName } from '@/common/foreign'
import { readJson } from '@/common/json'
import { readTitle } from '@/data/content/messageTitle'

/** The ids that an event lists, joined by commas */
export const idsIn = ({ content }: SocketPacket): number[] => (content ?? '').split(',').map(Number).filter(Boolean)

/** The people that an event names, by user id */
export const peopleIn = ({ content }: SocketPacket): [id: number, name: string][] =>
  Object.entries(readJson<Record<string, string>>(content) ?? {})
    .map(([id, name]): [number, string] => [Number(id), typeof name === 'string' ? plainName(name) : ''])
    .sort(([one], [other]) => one - other)

/** Who did it */
export const actorIn = ({ title }: SocketPacket): string => readTitle(title).name || '未知'
