import type { ApiEnvelope } from './envelope'
import type { SocketPacket } from './packet'
import type { Id } from '@/common/ids'
import type { Infer, Schema } from '@/common/schema'
import { anyRecord, flag, id, list, name, number, optional, record, text } from '@/common/schema'

export interface MessageContent {
  content: string
  format: Id
  /** JSON of the message's `MessageTitle`; missing or empty if there is none */
  title?: string
  /** Identifies the message, so that sending it again after a lost response doesn't create a second one */
  uuid?: string
}

/**
 * The response to sending a message. `data` is the id that the server gave the message, `timestamp` its server time.
 */
export type SentMessageReply = ApiEnvelope<number> & { timestamp: number }

export interface ForwardRequest {
  content: string
  format: Id
  /** Additional data of the forwarded message, depending on its format */
  extra?: string
  /** Identifies this forwarding, so that a retry after a lost response doesn't send the messages again */
  uuid?: string
  /**
   * The chats that get the message. `action` "0" is a user, "3" a group; `age`: how many seconds after being read the
   * message disappears.
   */
  receiver: { action: string, id: Id, age: number }[]
}

/** A chat to which a message was forwarded successfully */
export const forwarded = record({
  id,
  action: text,
  /** The id of the new message that the forwarding has created in this chat */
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

export const groupStatusRecord = record({
  banned: flag,
})
export type GroupStatus = Infer<typeof groupStatusRecord>

/** A list of packets from the server. They aren't checked here, because `normalisePacket` does that later. */
export const packets = list(anyRecord as Schema<unknown> as Schema<SocketPacket>)

/** A batch of the backlog, the packets that arrived while the app was away. Any of its lists may be missing. */
export const offlineMessages = record({
  systemMessageList: optional(packets),
  serviceMessageList: optional(packets),
  actionMessageList: optional(packets),
  userMessageList: optional(packets),
  /** Packets from groups, in a separate list for each group */
  groupMessageList: optional(list(packets)),
  officialMessageList: optional(packets),
  /**
   * The id of the last packet in this batch. With it, the app confirms the batch and requests the next one. Calls that
   * are still ringing aren't confirmed with it.
   */
  until: optional(number),
  /** Whether the backlog has more packets after this batch */
  more: optional(flag),
})
export type OfflineMessages = Infer<typeof offlineMessages>
