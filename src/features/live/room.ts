import type { RoomDevices } from './devices'
import type { Picture } from '@/features/media/picture'
import type { AnchorEndData, AudiencePage, ImRoomInfo, ImUserInfo, RoomManager, RoomUserCard } from '@/wire/live'

/** What a room says and shows in one line of its chat */
export interface RoomLine {
  /** Its own among the lines of a visit */
  key: number
  kind: 'chat' | 'danmaku' | 'gift' | 'notice'
  /** Who says it; nothing for a notice */
  id?: number
  /** "主播" for what others read of the anchor */
  name: string
  content: string
  isSuper: boolean
  /** Nothing shows no badge. */
  grade?: number
  /** Of a danmaku: 1 the anchor, 2 a manager, 3 and 4 members of the two platforms */
  symbol?: number
  /** Without a picture when the list of gifts doesn't know it */
  gift?: { id: number, image?: string, count: number }
}

/** The latest who came or went */
export interface EntryLine {
  name: string
  content: '来了' | '离开了'
  grade: number
  isSuper: boolean
}

/** A guest on a seat; the anchor's isn't among them. */
export interface RoomSeat {
  index: number
  userId: number
  userName: string
  isSuper: boolean
  /** Anchor or managers have closed the microphone. */
  isBanned: boolean
  /** Nothing is heard, for whichever reason. */
  isBanMute: boolean
}

/** Somebody asks the anchor for a seat. */
export interface SeatApplication {
  requestId: string
  userId: number
  userName: string
}

/** The user is asked to take a seat. */
export interface SeatInvitation {
  requestId: string
  /** By the anchor, or else by a manager */
  isByAnchor: boolean
}

export interface RoomGuest {
  userId: number
  userName: string
}

/** Why a visit has ended */
export type RoomEnd
  /** The user wanted it, or opened another room; or has gone on with it on another device. */
  = | { by: 'user' | 'elsewhere' }
  /** The anchor's own room: its figures, or nothing when the server didn't give them */
    | { by: 'anchor', figures?: AnchorEndData }
  /** The anchor has ended it while the user was in it. */
    | { by: 'dismissed' }
  /** It had ended before the user came in. */
    | { by: 'over' }
  /** Taken out of the room, or on the anchor's black list */
    | { by: 'kickedOut' | 'shielding' }
  /** A password is asked first: such a room is entered by its own page. */
    | { by: 'password' }
  /** The server let nobody in, or the connection is gone for good. */
    | { by: 'failure' }

export type OwnSeat = 'none' | 'asked' | 'taken'

export interface RoomState {
  /** 'ended': the room is over or closed to the user; 'left': the user isn't in it any more */
  phase: 'entering' | 'in' | 'ended' | 'left'
  end?: RoomEnd
  /** Missing until it has come */
  info?: ImRoomInfo

  isManager: boolean
  isSuper: boolean
  isFollowing: boolean

  /** What of the anchor is seen: the own camera for the anchor. Sound plays by itself. */
  picture?: Picture
  /** As people see themselves */
  isMirrored: boolean
  /** A screen, of which nothing may be cut off */
  isScreen: boolean
  direction: 0 | 1
  /** No picture comes, or in a voice room the anchor is gone. */
  isAnchorAway: boolean
  isAnchorMuted: boolean

  /** Who have watched and who do, the faces for the top bar, likes, and for the anchor the diamonds */
  figures: { seen: number, total: number, people: { uid: number, avatar: string }[], likes: number, diamonds: number }
  /** The newest first; replaced as a whole once a second, never longer than `MOST_LINES` */
  lines: readonly RoomLine[]
  entry?: EntryLine
  canSendDanmaku: boolean

  seats: readonly RoomSeat[]
  ownSeat: OwnSeat
  ownMicrophone: 'banned' | 'muted' | 'open'
  applications: readonly SeatApplication[]
  /** Applications that nobody has looked at */
  newApplications: number
  invitation?: SeatInvitation
  /** Who speaks at the moment, the anchor too */
  loud: ReadonlySet<number>

  managers: readonly RoomManager[]
}

/** What happens for a moment and is shown for a while */
export interface RoomMoments {
  /** So many likes of others: hearts */
  hearts: number
  gift: { userId: number, userName: string, avatar: string, giftId: number, num: number }
  /** Somebody of a high grade has come in; the own entrance may interrupt another. */
  banner: { name: string, grade: number, isOwn: boolean }
  /** One a second at most, and none while the screen is clear */
  danmaku: RoomLine
}

export interface UserCard extends RoomUserCard {
  id: number
  follow: boolean
}

/**
 * One visit of a room, from the door on: what its bodies and sheets draw, and everything that they can ask for.
 * An operation resolves when the server has agreed and rejects when it hasn't; why, the user has read by then.
 * What the room says by itself ("已同意上麦", "您成为了管理员") it shows itself.
 */
export interface Room {
  readonly id: number
  readonly isAnchor: boolean
  readonly state: Readonly<RoomState>
  /** Own microphone, camera and screen */
  readonly devices: RoomDevices
  /** Ends with the component that listens, or with the returned function. */
  on: <K extends keyof RoomMoments>(name: K, listener: (moment: RoomMoments[K]) => void) => () => void

  /** Goes out, the anchor by ending the room, and leads on to where one goes then. */
  quit: () => Promise<void>
  /** Goes out and leaves the pages as they are: another room follows. */
  leave: () => void

  /** Danmaku wait while the screen is clear. */
  clearScreen: (isClear: boolean) => void
  /** Answers false when the text has to stay in its field; why, the user reads. */
  say: (text: string, isDanmaku?: boolean) => Promise<boolean>
  /** Likes, counted for everybody; the own hearts are shown at the tap. */
  like: (count: number) => Promise<void>
  give: (giftId: number, count: number) => Promise<void>
  follow: (userId: number, isFollowed: boolean) => Promise<void>

  /** Asks for a seat. The anchor must be followed first: 'follow' then, and `applyAsFan` does both. 'refused' is the microphone, and nothing was done. */
  apply: () => Promise<'asked' | 'follow' | 'waiting' | 'refused'>
  applyAsFan: () => Promise<'asked' | 'refused'>
  answerInvitation: (isAccepted: boolean) => Promise<void>
  leaveSeat: () => Promise<void>
  /** The own microphone, of the anchor and on a seat */
  mute: (isMuted: boolean) => Promise<void>

  /** For anchor and managers. */
  lookAtApplications: () => Promise<void>
  accept: (application: SeatApplication) => Promise<void>
  invite: (userId: number) => Promise<void>
  /** Who is in the room and could be invited; `next` is missing on the last page. */
  guests: (next?: number) => Promise<{ people: RoomGuest[], next?: number }>
  takeOff: (userId: number) => Promise<void>
  ban: (userId: number, isBanned: boolean) => Promise<void>
  /** For two hours */
  forbid: (userId: number) => Promise<void>
  shutOut: (userId: number) => Promise<void>

  /** For the anchor. */
  loadManagers: () => Promise<void>
  appoint: (userId: number) => Promise<void>
  dismiss: (userId: number) => Promise<void>
  setDirection: (direction: 0 | 1) => Promise<void>

  /** For super users: ends the room, or keeps the anchor off the air (see `BAN_TIMES`). */
  close: () => Promise<void>
  keepOffAir: (stopType: number) => Promise<void>

  audience: () => Promise<AudiencePage>
  card: (userId: number) => Promise<UserCard>
}

export type { ImUserInfo }
