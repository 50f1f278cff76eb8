import type { Id } from '@/common/ids'

/** The definition of one kind of packet. To add a kind, define it in the table below; other code uses its name. */
export interface PacketDefinition {
  /** The number that identifies this kind in packets and stored messages, as text */
  action: string
  /** Other action numbers that mean the same as `action` */
  also?: readonly string[]
  /**
   * Which part of the app handles the packet: `chats` stores it as a message, `events` changes other stored data, and
   * the rest are features.
   */
  to: 'chats' | 'events' | 'typing' | 'account' | 'meetings' | 'live' | 'trains' | 'calls' | 'payments'
  /** The kind of chat that the packet belongs to; missing for one-to-one chats */
  chat?: 'group' | 'official' | 'system' | 'service' | 'interaction'
  /**
   * How the app confirms to the server that it has received the packet: by default with an HTTP request. Packets that
   * nobody confirms are transient: devices that are offline never get them.
   */
  confirmedBy?: 'channel' | 'nobody'
  /**
   * How a packet from the backlog is handled. By default, messages and events are handled as usual, and all others
   * are ignored. `over`: always ignored. `missedCall`, `missedGroupCall`: the call still rings, or is stored as missed
   * in the chat or the call history. `outcome`: stored if it contains a text about how the call ended.
   */
  later?: 'over' | 'missedCall' | 'missedGroupCall' | 'outcome'
}

const table = {
  message: { action: '0', to: 'chats' },
  systemNotice: { action: '2', to: 'chats', chat: 'system' },
  groupMessage: { action: '3', to: 'chats', chat: 'group' },
  robotMessage: { action: '4', to: 'chats', chat: 'group' },
  serviceNotice: { action: '5', to: 'chats', chat: 'service' },
  /** Another user follows the user, or has liked, saved or answered something that the user has posted. */
  interaction: { action: '6', to: 'chats', chat: 'interaction' },

  /** A friend has read messages from the user. */
  read: { action: '100', to: 'events' },
  recalled: { action: '101', to: 'events' },
  pictureChanged: { action: '102', to: 'events' },
  nameChanged: { action: '103', to: 'events' },
  mottoChanged: { action: '104', to: 'events' },
  friendAsked: { action: '105', to: 'events' },
  friendAccepted: { action: '106', to: 'events' },
  unfriended: { action: '107', to: 'events' },
  typing: { action: '108', to: 'typing', confirmedBy: 'nobody' },
  /** A message that the user has sent to a friend from another device */
  ownMessage: { action: '109', to: 'chats', confirmedBy: 'channel' },
  /** Another user has blocked the user. */
  blocked: { action: '110', to: 'events' },
  unblocked: { action: '111', to: 'events' },

  /** A message from an official account; stored in its chat if the user follows the account */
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
  /** Members were removed from a group. Ignored in the backlog, because the app reloads all groups anyway. */
  membersRemoved: { action: '312', to: 'events', chat: 'group', later: 'over' },
  robotsChanged: { action: '313', also: ['314', '315', '316', '317', '319'], to: 'events', chat: 'group' },
  /** A member has changed their nickname in the group. */
  memberRenamed: { action: '318', to: 'events', chat: 'group' },
  /** A message that the user has sent to a group from another device */
  ownGroupMessage: { action: '320', to: 'chats', chat: 'group', confirmedBy: 'channel' },
  groupRead: { action: '321', to: 'events', chat: 'group', confirmedBy: 'channel' },
  managersNamed: { action: '327', to: 'events', chat: 'group' },
  managersDismissed: { action: '328', to: 'events', chat: 'group' },

  /** The user's organisation has changed; the app reloads all of its data. */
  organisationChanged: { action: '400', also: ['401', '402', '403', '404', '405', '406'], to: 'events', later: 'over' },

  momentPosted: { action: '500', to: 'events' },
  momentDeleted: { action: '501', to: 'events' },
  /** Another user has commented on a moment, liked it, or replied to a comment. */
  momentAnswered: { action: '502', to: 'events' },
  momentAnswerDeleted: { action: '503', to: 'events' },

  meetingRings: { action: '600', to: 'meetings' },
  /** A scheduled meeting starts soon. */
  meetingNear: { action: '601', to: 'meetings' },
  meetingJoinedElsewhere: { action: '603', to: 'meetings' },
  meetingRefusedElsewhere: { action: '604', to: 'meetings' },

  /** A user has entered a live room. Everybody in the room gets this packet. */
  liveEntered: { action: '700', to: 'live' },
  liveLeft: { action: '701', to: 'live' },
  liveMessage: { action: '702', to: 'live' },
  /** An anchor whom the user follows has started or ended a broadcast. */
  liveFollowed: { action: '703', to: 'live' },
  liveManagers: { action: '704', to: 'live' },
  liveLikes: { action: '705', to: 'live' },
  liveGift: { action: '706', to: 'live' },
  /** Sent to a user who has just entered a live room, with their role and the number of viewers */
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
  /** A member hasn't answered the group call in time. */
  groupCallSilent: { action: '923', to: 'calls', confirmedBy: 'nobody' },
  groupCallFinished: { action: '924', to: 'calls', confirmedBy: 'nobody' },
  groupCallMuted: { action: '925', to: 'calls', confirmedBy: 'nobody' },
  groupCallUnmuted: { action: '926', to: 'calls', confirmedBy: 'nobody' },
  /** A member who isn't in the group call is being called again. */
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
} as const satisfies Record<string, PacketDefinition>

export type PacketName = keyof typeof table
export type Action<Name extends PacketName = PacketName> = typeof table[Name]['action']

const entries = Object.entries(table) as [PacketName, PacketDefinition][]

/** The action numbers of all kinds of packets by name, such as `ACTION.liveLikes` */
export const ACTION = Object.fromEntries(entries.map(([name, { action }]) => [name, action])) as { [Name in PacketName]: Action<Name> }

const definitionsByAction = new Map(entries.flatMap(([name, kind]) => [kind.action, ...kind.also ?? []].map(action => [action, { name, ...kind }] as const)))

/** Anything with a packet's action: a packet, a stored message, or page parameters, where the action may be a number */
export interface WithAction {
  action?: Id | null
}

/** Returns the definition of a packet's kind and its name, or undefined for kinds that only newer apps know. */
export const packetDefinitionOf = ({ action }: WithAction): PacketDefinition & { name: PacketName } | undefined => definitionsByAction.get(String(action))

/**
 * Creates a function that returns whether a packet is of one of the given kinds. It compares only the packet's action,
 * and doesn't validate the content:
 * `const isRecall = createPacketMatcher('recalled', 'groupRecalled')`
 */
export function createPacketMatcher(...names: PacketName[]): (packet: WithAction) => boolean {
  const actions = new Set<string>(names.flatMap((name) => {
    const { action, also = [] }: PacketDefinition = table[name]
    return [action, ...also]
  }))
  return ({ action }) => actions.has(String(action))
}

/**
 * Formats the actions of packets as a list for an SQL condition with `IN`, such as `('101', '310')`. It needs no
 * parameters, because all actions come from the table above.
 */
export const formatActionsAsSqlList = (...names: PacketName[]): string => `(${names.map(name => `'${ACTION[name]}'`).join(', ')})`

/** Whether a packet or stored message belongs to an audio or video call */
export const isCallPacket = (packet: WithAction): boolean => packetDefinitionOf(packet)?.to === 'calls'
