import type { Recall } from '@/data/messages/receive'
import type { SocketPacket } from '@/wire/packet'

declare module '@/frame/appEvents' {
  interface AppEvents {
    /** A new message is about to be stored; an open chat may show it already. */
    messageArriving: SocketPacket
    /** A message has been recalled; the database is updated later. */
    messageRecalled: Recall
    /** The menu of the official account with this id has changed. */
    officialMenuChanged: number
    /** The connection has been restored. Transient packets sent in between are lost. */
    channelConnected: void
    /** The user with this id is typing in the open chat. */
    entering: number
  }
}
