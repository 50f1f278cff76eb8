import type { RoomDevices } from './devices'
import type { DisplayableVideo } from '@/features/media/displayableVideo'
import type { AnchorEndData, AudiencePage, ImRoomInfo, ImUserInfo, RoomManager, RoomUserCard } from '@/wire/live'

/** One message in a room's chat: text, danmaku, gift or notice */
export interface RoomMessage {
  /** Identifies the message within a live session */
  key: number
  kind: 'chat' | 'danmaku' | 'gift' | 'notice'
  /** The sender's user id; missing for notices */
  id?: number
  /** The sender's name. Viewers read "主播" (anchor) instead of the anchor's name. */
  name: string
  content: string
  isSuper: boolean
  /** The sender's grade, displayed as a badge; without a grade there is none. */
  grade?: number
  /** The badge before a danmaku, 1: anchor, 2: manager, 3 and 4: paying members ("Orvane会员", "Daresk会员") */
  symbol?: number
  /** `image` is missing when the gift list doesn't contain the gift. */
  gift?: { id: number, image?: string, count: number }
}

/** The latest "came in" or "left" notice */
export interface EntryNotice {
  name: string
  content: '来了' | '离开了'
  grade: number
  isSuper: boolean
}

/** A seat taken by a guest; the anchor's own seat isn't in this list. */
export interface RoomSeat {
  index: number
  userId: number
  userName: string
  isSuper: boolean
  /** Whether the anchor or a manager has muted the guest */
  isBanned: boolean
  /** Whether the guest is muted, by their own choice or by the anchor or a manager */
  isBanMute: boolean
}

/** A viewer's request to the anchor for a seat */
export interface SeatApplication {
  requestId: string
  userId: number
  userName: string
}

export interface SeatInvitation {
  requestId: string
  /** Whether the anchor has sent the invitation; otherwise a manager has */
  isByAnchor: boolean
}

export interface RoomGuest {
  userId: number
  userName: string
}

/** Why a live session has ended */
export type RoomEnd
  /** The user left, opened another room, or joined this room on another device. */
  = | { by: 'user' | 'elsewhere' }
  /** The anchor's own room has ended; `figures` are its statistics, if the server returned them. */
    | { by: 'anchor', figures?: AnchorEndData }
  /** The room ended while the user was watching. */
    | { by: 'dismissed' }
  /** The room had ended before the user joined, or rejoined after a lost connection. */
    | { by: 'over' }
  /**
   * 'kickedOut': removed from the room while in it; 'shielding': not admitted, because the anchor has banned the user
   * or chosen other viewers
   */
    | { by: 'kickedOut' | 'shielding' }
  /** The room requires a password, which a separate page asks for. */
    | { by: 'password' }
  /** Joining the room failed for another reason, such as a lost connection. */
    | { by: 'failure' }

export type OwnSeat = 'none' | 'applied' | 'taken'

export interface RoomState {
  /** 'ended': the room is over or closed to the user; 'left': the user has left it */
  phase: 'entering' | 'in' | 'ended' | 'left'
  end?: RoomEnd
  /** The room's record from the server; undefined until it's loaded */
  info?: ImRoomInfo

  isManager: boolean
  isSuper: boolean
  isFollowing: boolean

  /** The anchor's video; for anchors, their own camera. Sound plays separately. */
  picture?: DisplayableVideo
  /** Whether to mirror the picture: anchors see their own front camera like a mirror. */
  isMirrored: boolean
  /** Whether the picture is a shared screen, which must not be cropped */
  isScreen: boolean
  direction: 0 | 1
  /** Whether the anchor's video is missing, or in a voice room the anchor's connection */
  isAnchorAway: boolean
  isAnchorMuted: boolean

  /**
   * Viewers in total (`seen`) and now (`total`), avatars for the top bar, likes, and for the anchor the diamonds
   * received
   */
  figures: { seen: number, total: number, people: { uid: number, avatar: string }[], likes: number, diamonds: number }
  /** The room's chat, newest message first: at most `MAX_CHAT_LINES` long, updated once a second */
  lines: readonly RoomMessage[]
  entry?: EntryNotice
  canSendDanmaku: boolean

  seats: readonly RoomSeat[]
  ownSeat: OwnSeat
  ownMicrophone: 'banned' | 'muted' | 'open'
  applications: readonly SeatApplication[]
  /** Number of seat applications that the user, an anchor or manager, hasn't seen yet */
  newApplications: number
  invitation?: SeatInvitation
  /** User ids of the people speaking right now, including the anchor */
  speaking: ReadonlySet<number>

  managers: readonly RoomManager[]
}

/** Short events that are displayed as animations */
export interface RoomEffects {
  /** Number of new likes from others */
  hearts: number
  gift: { userId: number, userName: string, avatar: string, giftId: number, num: number }
  /** A viewer of a high grade has joined. The banner for the user's own entry may interrupt another. */
  banner: { name: string, grade: number, isOwn: boolean }
  /** A danmaku to display now: at most one a second, and none while the user hides the room's controls */
  danmaku: RoomMessage
}

export interface UserCard extends RoomUserCard {
  id: number
  follow: boolean
}

/**
 * A live session, from joining to leaving: the state that the room's components display, and its operations. Each
 * resolves when the server has accepted and rejects otherwise, after showing the reason. The room shows its own
 * messages, such as "已同意上麦" or "您成为了管理员".
 */
export interface Room {
  readonly id: number
  readonly isAnchor: boolean
  readonly state: Readonly<RoomState>
  /** The user's own microphone, camera and screen sharing */
  readonly devices: RoomDevices
  /** Listens until the calling component unmounts or the returned function is called. */
  on: <K extends keyof RoomEffects>(name: K, listener: (effect: RoomEffects[K]) => void) => () => void

  /** Leaves the room, which ends it if the user is the anchor, and opens the page that follows. */
  leaveAndNavigate: () => Promise<void>
  /** Leaves the room without opening another page. This ends the room if the user is the anchor. */
  leave: () => void

  /**
   * Call when the user hides the room's controls ("clears the screen") or shows them again. Danmaku wait while they are
   * hidden.
   */
  clearScreen: (isClear: boolean) => void
  /** Returns false when sending failed, after showing the reason; the text should then stay in its field. */
  sendMessage: (text: string, isDanmaku?: boolean) => Promise<boolean>
  /** Sends likes. The user's own hearts are animated at the tap, not here. */
  sendLikes: (count: number) => Promise<void>
  sendGift: (giftId: number, count: number) => Promise<void>
  follow: (userId: number, isFollowed: boolean) => Promise<void>

  /**
   * Applies for a seat. Returns 'follow' if the user has to follow the anchor first: `followAndApply` does both.
   * 'waiting': the user has applied before or is on a seat; 'refused': no microphone available, nothing was sent.
   */
  applyForSeat: () => Promise<'applied' | 'follow' | 'waiting' | 'refused'>
  followAndApply: () => Promise<'applied' | 'refused'>
  answerInvitation: (isAccepted: boolean) => Promise<void>
  leaveSeat: () => Promise<void>
  /** Mutes or unmutes the user's own microphone. */
  setMuted: (isMuted: boolean) => Promise<void>

  /** Loads the seat applications and marks them as read; for the anchor and managers. */
  openApplications: () => Promise<void>
  acceptApplication: (application: SeatApplication) => Promise<void>
  inviteToSeat: (userId: number) => Promise<void>
  /** Returns a page of viewers who could be invited to a seat; `next` is missing on the last page. */
  fetchGuests: (next?: number) => Promise<{ people: RoomGuest[], next?: number }>
  removeFromSeat: (userId: number) => Promise<void>
  muteMicrophone: (userId: number, isBanned: boolean) => Promise<void>
  /** Disables the viewer's chat for two hours. */
  disableChatFor: (userId: number) => Promise<void>
  ban: (userId: number) => Promise<void>

  /** Only anchors can use `loadManagers`, `addManager`, `removeManager` and `setDirection`. */
  loadManagers: () => Promise<void>
  addManager: (userId: number) => Promise<void>
  removeManager: (userId: number) => Promise<void>
  setDirection: (direction: 0 | 1) => Promise<void>

  /**
   * Only super users can use `closeRoom` and `banFromBroadcasting`, which bans the anchor for one of the
   * `BAN_DURATIONS`.
   */
  closeRoom: () => Promise<void>
  banFromBroadcasting: (stopType: number) => Promise<void>

  fetchAudience: () => Promise<AudiencePage>
  fetchUserCard: (userId: number) => Promise<UserCard>
}

export type { ImUserInfo }
