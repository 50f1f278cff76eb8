import type { Recall } from '@/data/messages/receive'
import type { SocketPacket } from '@/wire/packet'

declare module '@/frame/news' {
  interface News {
    /** A message is here and about to be stored: an open window may show it already. */
    messageComes: SocketPacket
    /** A message is taken back; the store hears of it in its turn. */
    messageGoes: Recall
    /** An official account offers other things now. */
    officialMenuChanged: number
    /** The channel stands again: what was said in between may have gone unheard. */
    channelStands: void
    /** The user with this id is typing in the chat that stands on the screen. */
    entering: number
  }
}
