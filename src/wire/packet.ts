import type { Id } from '@/common/ids'

/** A packet from the message channel or the backlog; also used to create the user's own messages */
export interface SocketPacket {
  /** "client_bind" in the reply to binding the connection, with `code` "200" for success */
  key?: string
  code?: string
  id?: Id | null
  /** One of `ACTION` */
  action: string
  sender: Id
  receiver: Id
  /** In groups, the author; otherwise depends on the action */
  extra?: Id | null
  /** JSON of a `MessageTitle` */
  title?: string | null
  content?: string | null
  format?: Id | null
  /** Server time in milliseconds; called `createTime` in the backlog */
  timestamp?: Id | null
  createTime?: Id | null
  /** 0: a missed call */
  state?: Id | null
  uuid?: string
  age?: number
  callTime?: string
  /** Set only for packets created on this device */
  isLocal?: 0 | 1
  unread?: 0 | 1
  loading?: 0 | 1
  fail?: 0 | 1 | 2 | 3
  appendixId?: number
}

export interface MessageTitle {
  name?: string
  userType?: string
  /** Server id of the quoted message */
  qt?: number
  robotAt?: number[]
  /** The range of the highlighted name in a group notice */
  marked?: [from: number, to: number]
  age?: number
}
