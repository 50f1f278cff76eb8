import type { SocketPacket } from '@/api/packet'
import type { ChatKey } from '@/data/types'

declare module '@/frame/news' {
  interface News {
    /** What the list, the title or the settings say of a chat has changed; its messages haven't. */
    updateReply: ChatKey
    /** A message is here and about to be stored: an open window may show it already. */
    messageComes: SocketPacket
    newFriend: void
    /** A friend came or went. */
    RefreshBook: number
    /** The name, the motto or the remark of a user has changed. */
    refreshUser: number
    refreshOrg: void
    /** The members of this group have changed. */
    refreshGroupMember: number
    refreshRobot: number
    /** Somebody became a manager of this group, or ceased to be one. */
    setMemberType: number
    /** Somebody commented on a moment, liked it, or took the comment back. */
    updateMoment: { action: '502' | '503', comment: object }
    updateMomentNumber: SocketPacket
    /** The user with this id is typing in the chat that stands on the screen. */
    entering: number
  }
}
