import type { ApiEnvelope } from './envelope'
import type { SocketPacket } from './packet'
import type { Id } from '@/common/ids'
import type { Infer, Schema } from '@/common/schema'
import { anyRecord, flag, id, list, name, number, optional, record, text } from '@/common/schema'

export interface MessageContent {
  content: string
  format: Id
  /** JSON, if any */
  title?: string
  /** Identifies the message, so that a retry doesn't create a second one */
  uuid?: string
}

/** `data` is the server's id of the message, `timestamp` its time. */
export type SentMessageReply = ApiEnvelope<number> & { timestamp: number }

export interface ForwardRequest {
  content: string
  format: Id
  /** Additional data of the message; cards have none. */
  extra?: string
  /** Identifies the request, so that a retry doesn't forward twice */
  uuid?: string
  /** `action` "0" is a user, "3" a group. */
  receiver: { action: string, id: Id, age: number }[]
}

/** A chat that has received the message */
export const forwarded = record({
  id,
  action: text,
  /** The id of the new message */
  mid: number,
  timestamp: number,
})
export type Forwarded = Infer<typeof forwarded>

export const messageReaders = record({
  total: number,
  readVOList: optional(list(record({
    readUid: number,
    readName: name,
    readAvatar: text,
  }))),
})
export type Readers = Infer<typeof messageReaders>

export const groupStatus = record({
  banned: flag,
})
export type GroupStatus = Infer<typeof groupStatus>

/** Packets are validated later by `normalisePacket`. */
export const packets = list(anyRecord as Schema<unknown> as Schema<SocketPacket>)

/** The backlog: packets that arrived while the app was away. Any list may be missing. */
export const offlineMessages = record({
  systemMessageList: optional(packets),
  serviceMessageList: optional(packets),
  actionMessageList: optional(packets),
  userMessageList: optional(packets),
  /** One list per group */
  groupMessageList: optional(list(packets)),
  officialMessageList: optional(packets),
  /** Identifies this batch, to confirm it and to request the next one. Calls that are still ringing aren't confirmed with it. */
  until: optional(number),
  /** Whether there is another batch */
  more: optional(flag),
})
export type OfflineMessages = Infer<typeof offlineMessages>
