import type { Id } from '@/common/ids'

/** What the channel carries. A new action needs a row here, and nothing else has to know its number. */
export interface PacketKind {
  /** Its number, a text on the wire and in the store */
  action: string
  /** Further numbers that mean the same */
  also?: readonly string[]
  /** A message of a chat, an event that changes what is stored, or the part of the app that it is for at that moment */
  to: 'chats' | 'events' | 'typing' | 'account' | 'meetings' | 'live' | 'trains' | 'calls' | 'payments'
  /** In whose chat its line stands, when that isn't a person's */
  chat?: 'group' | 'official' | 'system' | 'service' | 'interaction'
  /** By a request, unless it says otherwise. What nobody confirms passes: it isn't kept for who is away. */
  confirmedBy?: 'channel' | 'nobody'
  /**
   * What it still means to somebody who was away. A message or an event is taken like a new one, anything else is over.
   * An invitation may ring on; once missed it is a line of the chat (`missedCall`) or a record (`missedGroupCall`).
   * The `outcome` of a call is a line when it says something.
   */
  later?: 'over' | 'missedCall' | 'missedGroupCall' | 'outcome'
}

const table = {
  message: { action: '0', to: 'chats' },
  systemNotice: { action: '2', to: 'chats', chat: 'system' },
  groupMessage: { action: '3', to: 'chats', chat: 'group' },
  robotMessage: { action: '4', to: 'chats', chat: 'group' },
  serviceNotice: { action: '5', to: 'chats', chat: 'service' },
  /** Somebody liked, followed, commented or collected. */
  interaction: { action: '6', to: 'chats', chat: 'interaction' },

  /** The peer has read messages of the user. */
  read: { action: '100', to: 'events' },
  recalled: { action: '101', to: 'events' },
  pictureChanged: { action: '102', to: 'events' },
  nameChanged: { action: '103', to: 'events' },
  mottoChanged: { action: '104', to: 'events' },
  friendAsked: { action: '105', to: 'events' },
  friendAccepted: { action: '106', to: 'events' },
  unfriended: { action: '107', to: 'events' },
  typing: { action: '108', to: 'typing', confirmedBy: 'nobody' },
  /** What the user wrote on another device */
  ownMessage: { action: '109', to: 'chats', confirmedBy: 'channel' },
  /** The sender has shut the user out. */
  blocked: { action: '110', to: 'events' },
  unblocked: { action: '111', to: 'events' },

  /** Stands in its chat when the user follows the account. */
  officialMessage: { action: '200', to: 'events', chat: 'official' },
  officialChanged: { action: '202', also: ['204'], to: 'events', chat: 'official' },
  officialMenuChanged: { action: '203', to: 'events', chat: 'official' },

  /** The user was taken into a group. */
  groupEntered: { action: '300', to: 'events', chat: 'group' },
  /** The user was removed from it. */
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
  /** The groups are read anew after an absence. */
  membersRemoved: { action: '312', to: 'events', chat: 'group', later: 'over' },
  robotsChanged: { action: '313', also: ['314', '315', '316', '317', '319'], to: 'events', chat: 'group' },
  /** A member goes by another name in the group. */
  memberRenamed: { action: '318', to: 'events', chat: 'group' },
  /** What the user wrote to a group on another device */
  ownGroupMessage: { action: '320', to: 'chats', chat: 'group', confirmedBy: 'channel' },
  groupRead: { action: '321', to: 'events', chat: 'group', confirmedBy: 'channel' },
  managersNamed: { action: '327', to: 'events', chat: 'group' },
  managersDismissed: { action: '328', to: 'events', chat: 'group' },

  /** The organisation is read anew as a whole. */
  organisationChanged: { action: '400', also: ['401', '402', '403', '404', '405', '406'], to: 'events', later: 'over' },

  momentPosted: { action: '500', to: 'events' },
  momentDeleted: { action: '501', to: 'events' },
  /** A comment, a reply or a like under a moment */
  momentAnswered: { action: '502', to: 'events' },
  momentAnswerDeleted: { action: '503', to: 'events' },

  meetingRings: { action: '600', to: 'meetings' },
  /** A booked meeting begins soon. */
  meetingNear: { action: '601', to: 'meetings' },
  meetingJoinedElsewhere: { action: '603', to: 'meetings' },
  meetingRefusedElsewhere: { action: '604', to: 'meetings' },

  /** Somebody has come into a live room: told to all in it */
  liveEntered: { action: '700', to: 'live' },
  liveLeft: { action: '701', to: 'live' },
  liveMessage: { action: '702', to: 'live' },
  /** An anchor whom the user follows has begun or ended a broadcast. */
  liveFollowed: { action: '703', to: 'live' },
  liveManagers: { action: '704', to: 'live' },
  liveLikes: { action: '705', to: 'live' },
  liveGift: { action: '706', to: 'live' },
  /** Answers who has just come in */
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
  /** A member is rung again. */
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

/** The numbers by their names, as texts: `packet.action === ACTION.liveLikes` */
export const ACTION = Object.fromEntries(entries.map(([name, { action }]) => [name, action])) as { [Name in PacketName]: Action<Name> }

const byAction = new Map(entries.flatMap(([name, kind]) => [kind.action, ...kind.also ?? []].map(action => [action, { name, ...kind }] as const)))

/** Something with an action: a packet, or a stored row. Whoever asks by an address may have a number. */
export interface WithAction {
  action?: Id | null
}

/** Nothing for what only a newer app knows */
export const kindOf = ({ action }: WithAction): PacketKind & { name: PacketName } | undefined => byAction.get(String(action))

/** Makes a question: `const isRecall = packetIs('recalled', 'groupRecalled')`. */
export function packetIs(...names: PacketName[]): (packet: WithAction) => boolean {
  const wanted = new Set<string>(names.flatMap((name) => {
    const { action, also = [] }: PacketKind = table[name]
    return [action, ...also]
  }))
  return ({ action }) => wanted.has(String(action))
}

/** The actions as a list for SQL; they are texts of this table, never input. */
export const inSql = (...names: PacketName[]): string => `(${names.map(name => `'${ACTION[name]}'`).join(', ')})`

/** Belongs to a call; its line in a chat does, too. */
export const isOfCall = (packet: WithAction): boolean => kindOf(packet)?.to === 'calls'
