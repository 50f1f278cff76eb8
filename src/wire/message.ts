import type { ApiEnvelope } from './envelope'
import type { SocketPacket } from './packet'
import type { Id } from '@/common/ids'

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
export interface Forwarded {
  id: number
  action: string
  /** The new message's id */
  mid: number
  timestamp: number
}

export interface Readers {
  total: number
  readVOList?: { readUid: number, readName: string, readAvatar: string }[]
}

export interface GroupStatus {
  banned: boolean
}

/** What waited while the app was away; any list may be missing. */
export interface OfflineMessages {
  systemMessageList?: SocketPacket[]
  serviceMessageList?: SocketPacket[]
  actionMessageList?: SocketPacket[]
  userMessageList?: SocketPacket[]
  /** One list a group */
  groupMessageList?: SocketPacket[][]
  officialMessageList?: SocketPacket[]
  /** Names this backlog when it is confirmed. */
  until?: number
}
