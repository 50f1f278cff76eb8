import type { Id } from '@/common/ids'

/** All kinds of packets. To add one, define it here; other code uses its name. */
export interface PacketKind {
  /** The number sent and stored, as text */
  action: string
  /** Further numbers with the same meaning */
  also?: readonly string[]
  /** What handles the packet: `chats` stores it as a message, `events` changes other stored data, and the rest are features. */
  to: 'chats' | 'events' | 'typing' | 'account' | 'meetings' | 'live' | 'trains' | 'calls' | 'payments'
  /** The kind of chat it belongs to, if not a one-to-one chat */
  chat?: 'group' | 'official' | 'system' | 'service' | 'interaction'
  /**
   * How it is confirmed; by default with a request. Packets confirmed by nobody are transient: offline devices never
   * get them.
   */
  confirmedBy?: 'channel' | 'nobody'
  /**
   * How it is handled when it arrives late, in the backlog. By default, messages and events are handled as usual and
   * others ignored. A missed call is stored in the chat (`missedCall`) or as a record (`missedGroupCall`). The
   * `outcome` of a call is stored if it has a text.
   */
  later?: 'over' | 'missedCall' | 'missedGroupCall' | 'outcome'
}

const table = {
  message: { action: '0', to: 'chats' },
  systemNotice: { action: '2', to: 'chats', chat: 'system' },
  groupMessage: { action: '3', to: 'chats', chat: 'group' },
  robotMessage: { action: '4', to: 'chats', chat: 'group' },
  serviceNotice: { action: '5', to: 'chats', chat: 'service' },
  /** A like, follow, comment or collected post */
  interaction: { action: '6', to: 'chats', chat: 'interaction' },

  /** The friend has read messages of the user. */
  read: { action: '100', to: 'events' },
  recalled: { action: '101', to: 'events' },
  pictureChanged: { action: '102', to: 'events' },
  nameChanged: { action: '103', to: 'events' },
  mottoChanged: { action: '104', to: 'events' },
  friendAsked: { action: '105', to: 'events' },
  friendAccepted: { action: '106', to: 'events' },
  unfriended: { action: '107', to: 'events' },
  typing: { action: '108', to: 'typing', confirmedBy: 'nobody' },
  /** Sent by the user from another device */
  ownMessage: { action: '109', to: 'chats', confirmedBy: 'channel' },
  /** The sender has blocked the user. */
  blocked: { action: '110', to: 'events' },
  unblocked: { action: '111', to: 'events' },

  /** Stored in the account's chat if the user follows the account */
  officialMessage: { action: '200', to: 'events', chat: 'official' },
  officialChanged: { action: '202', also: ['204'], to: 'events', chat: 'official' },
  officialMenuChanged: { action: '203', to: 'events', chat: 'official' },

  /** The user was added to a group. */
  groupEntered: { action: '300', to: 'events', chat: 'group' },
  /** The user was removed from a group. */
  groupLost: { action: '301', to: 'events', chat: 'group' },
  memberLeft: { action: '302', to: 'events', chat: 'group' },
  groupDisbanded: { action: '303', to: 'events', chat: 'group' },
  groupRenamed: { action: '304', to: 'events', chat: 'group' },
  groupAnnounced: { action: '305', to: 'events', chat: 'group' },
  groupPictureChanged: { action: '306', to: 'events', chat: 'group' },
  groupHandedOver: { action: '307', to: 'events', chat: 'group' },
  groupMuted: { action: '308', to: 'events', chat: 'group' },
  groupUnmuted: { action: '309', to: 'events', chat: 'group' },
  groupRecalled: { action: '310', to: 'events', chat: 'group' },
  membersJoined: { action: '311', to: 'events', chat: 'group' },
  /** Ignored in the backlog, because groups are reloaded anyway */
  membersRemoved: { action: '312', to: 'events', chat: 'group', later: 'over' },
  robotsChanged: { action: '313', also: ['314', '315', '316', '317', '319'], to: 'events', chat: 'group' },
  /** A member has changed their nickname in the group. */
  memberRenamed: { action: '318', to: 'events', chat: 'group' },
  /** Sent by the user to a group from another device */
  ownGroupMessage: { action: '320', to: 'chats', chat: 'group', confirmedBy: 'channel' },
  groupRead: { action: '321', to: 'events', chat: 'group', confirmedBy: 'channel' },
  managersNamed: { action: '327', to: 'events', chat: 'group' },
  managersDismissed: { action: '328', to: 'events', chat: 'group' },

  /** The organisation is reloaded completely. */
  organisationChanged: { action: '400', also: ['401', '402', '403', '404', '405', '406'], to: 'events', later: 'over' },

  momentPosted: { action: '500', to: 'events' },
  momentDeleted: { action: '501', to: 'events' },
  /** A comment, reply or like of a moment */
  momentAnswered: { action: '502', to: 'events' },
  momentAnswerDeleted: { action: '503', to: 'events' },

  meetingRings: { action: '600', to: 'meetings' },
  /** A scheduled meeting starts soon. */
  meetingNear: { action: '601', to: 'meetings' },
  meetingJoinedElsewhere: { action: '603', to: 'meetings' },
  meetingRefusedElsewhere: { action: '604', to: 'meetings' },

  /** A user has entered a live room; sent to everyone in it. */
  liveEntered: { action: '700', to: 'live' },
  liveLeft: { action: '701', to: 'live' },
  liveMessage: { action: '702', to: 'live' },
  /** A followed anchor has started or ended a broadcast. */
  liveFollowed: { action: '703', to: 'live' },
  liveManagers: { action: '704', to: 'live' },
  liveLikes: { action: '705', to: 'live' },
  liveGift: { action: '706', to: 'live' },
  /** Sent to a user who has just entered */
  liveWelcome: { action: '707', to: 'live' },

  trainOrder: { action: '800', to: 'trains' },

  voiceCall: { action: '900', to: 'calls', later: 'missedCall' },
  videoCall: { action: '901', to: 'calls', later: 'missedCall' },
  callAccepted: { action: '902', to: 'calls', confirmedBy: 'nobody' },
  callRefused: { action: '903', to: 'calls', confirmedBy: 'nobody', later: 'outcome' },
  callBusy: { action: '904', to: 'calls', confirmedBy: 'nobody', later: 'outcome' },
  callHungUp: { action: '905', to: 'calls', confirmedBy: 'nobody', later: 'outcome' },
  callCancelled: { action: '906', to: 'calls', confirmedBy: 'nobody', later: 'outcome' },
  callIce: { action: '907', to: 'calls', confirmedBy: 'nobody' },
  callOffer: { action: '908', to: 'calls', confirmedBy: 'nobody' },
  callAnswer: { action: '909', to: 'calls', confirmedBy: 'nobody' },

  groupVoiceCall: { action: '910', to: 'calls', later: 'missedGroupCall' },
  groupVideoCall: { action: '911', to: 'calls', later: 'missedGroupCall' },
  groupCallAccepted: { action: '912', to: 'calls', confirmedBy: 'nobody' },
  groupCallRefused: { action: '913', to: 'calls', confirmedBy: 'nobody' },
  groupCallBusy: { action: '914', to: 'calls', confirmedBy: 'nobody' },
  groupCallMicrophone: { action: '915', to: 'calls', confirmedBy: 'nobody' },
  groupCallCamera: { action: '916', to: 'calls', confirmedBy: 'nobody' },
  groupCallAdded: { action: '917', to: 'calls', confirmedBy: 'nobody' },
  groupCallLeft: { action: '918', to: 'calls', confirmedBy: 'nobody' },
  groupCallCancelled: { action: '919', to: 'calls', confirmedBy: 'nobody' },
  groupCallOffer: { action: '920', to: 'calls', confirmedBy: 'nobody' },
  groupCallAnswer: { action: '921', to: 'calls', confirmedBy: 'nobody' },
  groupCallIce: { action: '922', to: 'calls', confirmedBy: 'nobody' },
  /** A member didn't answer. */
  groupCallSilent: { action: '923', to: 'calls', confirmedBy: 'nobody' },
  groupCallFinished: { action: '924', to: 'calls', confirmedBy: 'nobody' },
  groupCallMuted: { action: '925', to: 'calls', confirmedBy: 'nobody' },
  groupCallUnmuted: { action: '926', to: 'calls', confirmedBy: 'nobody' },
  /** A member is called again. */
  groupCallAgain: { action: '927', to: 'calls', confirmedBy: 'nobody' },

  callAcceptedElsewhere: { action: '928', to: 'calls', confirmedBy: 'nobody' },
  callRefusedElsewhere: { action: '929', to: 'calls', confirmedBy: 'nobody' },
  groupCallAcceptedElsewhere: { action: '930', to: 'calls', confirmedBy: 'nobody' },
  groupCallRefusedElsewhere: { action: '931', to: 'calls', confirmedBy: 'nobody' },

  accountDisabled: { action: '998', to: 'account' },
  signedInElsewhere: { action: '999', to: 'account', confirmedBy: 'nobody' },

  wechatPaid: { action: '1100', to: 'payments' },
  wechatFailed: { action: '1101', to: 'payments' },
  cardPaid: { action: '1102', to: 'payments' },
  cardFailed: { action: '1103', to: 'payments' },
} as const satisfies Record<string, PacketKind>

export type PacketName = keyof typeof table
export type Action<Name extends PacketName = PacketName> = typeof table[Name]['action']

const entries = Object.entries(table) as [PacketName, PacketKind][]

/** The number of each kind of packet, for example `packet.action === ACTION.liveLikes` */
export const ACTION = Object.fromEntries(entries.map(([name, { action }]) => [name, action])) as { [Name in PacketName]: Action<Name> }

const byAction = new Map(entries.flatMap(([name, kind]) => [kind.action, ...kind.also ?? []].map(action => [action, { name, ...kind }] as const)))

/** A packet or stored message. In page parameters, the action may be a number. */
export interface WithAction {
  action?: Id | null
}

/** Returns undefined for packets that only newer apps know. */
export const packetKindOf = ({ action }: WithAction): PacketKind & { name: PacketName } | undefined => byAction.get(String(action))

/**
 * Creates a function that returns whether a packet is of one of these kinds:
 * `const isRecall = createPacketMatcher('recalled', 'groupRecalled')`
 */
export function createPacketMatcher(...names: PacketName[]): (packet: WithAction) => boolean {
  const wanted = new Set<string>(names.flatMap((name) => {
    const { action, also = [] }: PacketKind = table[name]
    return [action, ...also]
  }))
  return ({ action }) => wanted.has(String(action))
}

/** Creates a SQL list of actions. Safe, because they come from the table above. */
export const toSqlList = (...names: PacketName[]): string => `(${names.map(name => `'${ACTION[name]}'`).join(', ')})`

/** Whether a packet or chat message belongs to a call */
export const belongsToCall = (packet: WithAction): boolean => packetKindOf(packet)?.to === 'calls'
