import type { Recall } from '@/data/messages/receive'
import type { SocketPacket } from '@/wire/packet'

declare module '@/frame/appEvents' {
  interface AppEvents {
    /** A new message has arrived but isn't stored yet. An open chat can already display the message. */
    messageArriving: SocketPacket
    /** A recall has arrived. An open chat hides the message at once; the database is updated later. */
    messageRecalled: Recall
    /** The menu of the official account with this id has changed. */
    officialMenuChanged: number
    /** The message connection is established, also for the first time. Transient packets sent before are lost. */
    channelConnected: void
    /** The other user of the open chat, with this id, is typing. */
    entering: number
  }
}
