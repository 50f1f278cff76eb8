import type { SocketPacket } from '@/wire/packet'
import { readJson } from '@/common/json'
import { cleanName } from '@/common/untrusted'
import { parseMessageTitle } from '@/data/content/messageTitle'

/** The comma-separated ids in a packet's content */
export const parsePacketIds = ({ content }: SocketPacket): number[] => (content ?? '').split(',').map(Number).filter(Boolean)

/** The users in a packet's content, by id */
export const parsePacketUsers = ({ content }: SocketPacket): [id: number, name: string][] =>
  Object.entries(readJson<Record<string, string>>(content) ?? {})
    .map(([id, name]): [number, string] => [Number(id), typeof name === 'string' ? cleanName(name) : ''])
    .sort(([one], [other]) => one - other)

/** The name of the user who caused the event */
export const actorNameOf = ({ title }: SocketPacket): string => parseMessageTitle(title).name || '未知'
