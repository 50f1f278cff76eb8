import type { Id } from '@/common/ids'

/** A packet from the message channel or the backlog. The app also creates packets for messages of its own. */
export interface SocketPacket {
  /** Only in the server's answer to `bind`: "client_bind", with `code` "200" if the token is valid */
  key?: string
  code?: string
  id?: Id | null
  /** The number that says what kind of packet this is, one of `ACTION` */
  action: string
  sender: Id
  receiver: Id
  /** In group messages, the author's user id; in other packets, the meaning depends on `action`. */
  extra?: Id | null
  /** JSON of a `MessageTitle`, with data such as the author's name */
  title?: string | null
  content?: string | null
  format?: Id | null
  /** The server time of the packet in milliseconds; in the backlog, it is in `createTime`. */
  timestamp?: Id | null
  createTime?: Id | null
  /** 0: the packet is a call that the user has missed. */
  state?: Id | null
  uuid?: string
  age?: number
  callTime?: string
  /** 1: the message exists only on this device, such as the record of a call. The server doesn't know it. */
  isLocal?: 0 | 1
  unread?: 0 | 1
  loading?: 0 | 1
  fail?: 0 | 1 | 2 | 3
  appendixId?: number
}

export interface MessageTitle {
  name?: string
  userType?: string
  /** The server's id of the message that this one quotes */
  qt?: number
  robotAt?: number[]
  /** Where the highlighted name in a group notice starts and ends */
  marked?: [from: number, to: number]
  age?: number
}
