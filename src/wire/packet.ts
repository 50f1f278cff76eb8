import type { Id } from '@/common/ids'

/** What the channel and the backlog deliver, and what the user's own messages are built from */
export interface SocketPacket {
  /** "client_bind" when the server confirms a connection, with `code` "200" */
  key?: string
  code?: string
  id?: Id | null
  /** Of `ACTION` */
  action: string
  sender: Id
  receiver: Id
  /** In a group the author; what else it means depends on the action. */
  extra?: Id | null
  /** JSON text of a `MessageTitle` */
  title?: string | null
  content?: string | null
  format?: Id | null
  /** Server time in milliseconds; the backlog calls it `createTime`. */
  timestamp?: Id | null
  createTime?: Id | null
  /** 0: a call that was missed */
  state?: Id | null
  uuid?: string
  age?: number
  callTime?: string
  /** Set by those who build packets on this device */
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
  /** Where in a group's notice the name stands that stands out */
  marked?: [from: number, to: number]
  age?: number
}
