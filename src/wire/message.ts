import type { ApiEnvelope } from './envelope'
import type { SocketPacket } from './packet'
import type { Id } from '@/common/ids'
import type { Read, Reader } from '@/common/read'
import { anyRecord, flag, id, list, maybe, name, number, record, text } from '@/common/read'

export interface Letter {
  content: string
  format: Id
  /** JSON text; left out when there is none */
  title?: string
  /** Names the message on this device: sent again under the same name it arrives once. */
  uuid?: string
}

/** `data` is the server's id of the message, `timestamp` its time. */
export type Sent = ApiEnvelope<number> & { timestamp: number }

export interface ForwardRequest {
  content: string
  format: Id
  /** What the message said beside its content; cards have none. */
  extra?: string
  /** Sent again under the same name it arrives once. */
  uuid?: string
  /** `action` "0" a user, "3" a group */
  receiver: { action: string, id: Id, age: number }[]
}

/** One target that took it */
export const forwarded = record({
  id,
  action: text,
  /** The new message's id */
  mid: number,
  timestamp: number,
})
export type Forwarded = Read<typeof forwarded>

export const readers = record({
  total: number,
  readVOList: maybe(list(record({
    readUid: number,
    readName: name,
    readAvatar: text,
  }))),
})
export type Readers = Read<typeof readers>

export const groupStatus = record({
  banned: flag,
})
export type GroupStatus = Read<typeof groupStatus>

/** `readPacket` of the channel reads them, one by one. */
export const packets = list(anyRecord as Reader<unknown> as Reader<SocketPacket>)

/** What waited while the app was away; any list may be missing. */
export const offlineMessages = record({
  systemMessageList: maybe(packets),
  serviceMessageList: maybe(packets),
  actionMessageList: maybe(packets),
  userMessageList: maybe(packets),
  /** One list a group */
  groupMessageList: maybe(list(packets)),
  officialMessageList: maybe(packets),
  /** Names this piece of the backlog when it is confirmed, all but the calls that ring, and when the next one is asked for. */
  until: maybe(number),
  /** There is a next one. */
  more: maybe(flag),
})
export type OfflineMessages = Read<typeof offlineMessages>
