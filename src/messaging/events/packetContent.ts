import type { SocketPacket } from '@/wire/packet'
import { tryParseJson } from '@/common/json'
import { removeDirectionMarks } from '@/common/untrusted'
import { parseMessageTitleJson } from '@/data/content/messageTitle'

/** The comma-separated ids in a packet's content: of messages or of users, depending on the event */
export const parseIdsFromContent = ({ content }: SocketPacket): number[] => (content ?? '').split(',').map(Number).filter(Boolean)

/** The ids and names of the users in a packet's content, sorted by id */
export const parseUsersFromContent = ({ content }: SocketPacket): [id: number, name: string][] =>
  Object.entries(tryParseJson<Record<string, string>>(content) ?? {})
    .map(([id, name]): [number, string] => [Number(id), typeof name === 'string' ? removeDirectionMarks(name) : ''])
    .sort(([one], [other]) => one - other)

/** The name of the user who caused the event */
export const actorNameOf = ({ title }: SocketPacket): string => parseMessageTitleJson(title).name || '未知'
