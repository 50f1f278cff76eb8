import { localId, number, requiredNumber, requiredString, serverId, string } from './definition'

/**
 * Table and column names are used in existing database files and mustn't change. Missing numbers are stored as -1,
 * missing texts as ''. Times are in milliseconds.
 */

/** Identifies the chat of a message: the group's id, or the sum of both users' ids, which is equal in both directions. */
export const CHAT_OF_MESSAGE = `CASE type WHEN 'group' THEN sender ELSE sender + receiver END`

/** Selects the user's unsent messages; binds the user's id. */
export const UNSENT = `(loading = 1 OR fail > 0) AND CASE type WHEN 'group' THEN extra ELSE sender END = ?`

export const MessageTable = {
  name: 'Messages',
  columns: {
    id: localId,
    /** 1: created on this device and unknown to the server, such as the record of a call */
    isLocal: number,
    /** The server's id. Until it is known, and for local messages, a timestamp. */
    messageId: { dataType: 'number', unique: true },
    uuid: string,
    /** Id of the row in `Chatappendixs` with the sent file; -1 if none */
    appendixId: number,
    type: string,
    action: requiredString,
    callTime: string,
    /** The author's name */
    name: requiredString,
    /** JSON of the quoted message */
    quote: string,
    /** The user's remark for the author, or in groups the author's name */
    alias: string,
    format: requiredNumber,
    /** In groups, the group's id */
    sender: requiredNumber,
    receiver: requiredNumber,
    /** In groups, the author's id */
    extra: number,
    title: string,
    content: requiredString,
    /** The text and format of a recalled message */
    backMsg: string,
    backFormat: number,
    /** 1: not read, by the user for received messages, by the recipient for own ones */
    unread: number,
    /** The number of members who have read the message */
    readCount: number,
    /** Seconds until the message disappears after it was read; 0: never */
    age: number,
    ageBegineTime: number,
    loading: number,
    /** 1: not sent; 2: the peer has blocked the user; 3: the peer isn't a friend. */
    fail: number,
    timestamp: number,
    createtime: number,
    updatetime: number,
  },
  indexes: {
    messages_idx_chat: `(type, ${CHAT_OF_MESSAGE}, timestamp)`,
    // Contains all columns that the badges need, so that many unread messages don't slow them down.
    messages_idx_unread: '(type, sender, extra, action, receiver) WHERE unread = 1',
  },
} as const

/** The chat list, with one row per peer */
export const ReplyTable = {
  name: 'Replys',
  columns: {
    id: localId,
    /** The peer: a user, group or official account, or the source of notices */
    sender: requiredNumber,
    receiver: requiredNumber,
    type: requiredString,
    action: requiredString,
    alias: string,
    motto: string,
    /** Server id of the latest message */
    messageId: number,
    name: string,
    age: number,
    notice: string,
    /** The owner of the group */
    uid: number,
    account: string,
    greet: string,
    description: string,
    webhook: string,
    badge: number,
    show: number,
    top: number,
    disturb: number,
    /** 1: the friendship or membership has ended. */
    remove: number,
    /** JSON list of members who have mentioned the user */
    symbols: string,
    /** 1: all members are muted. */
    state: number,
    /** When the chat was created or ended; only later messages reactivate it. */
    timestamp: number,
    createtime: number,
    /** Time of the latest message */
    updatetime: number,
  },
  uniqueTogether: ['type', 'sender'],
  indexes: {
    replys_idx_order: '(top, updatetime)',
  },
} as const

export const ChatappendixTable = {
  name: 'Chatappendixs',
  columns: {
    id: localId,
    uuid: string,
    /** Path of a local file, or URL of forwarded media */
    content: string,
  },
} as const

export const DisturbTable = {
  name: 'Disturbs',
  columns: {
    id: localId,
    targetId: number,
    /** 1 user, 2 group, 3 system notices, 4 official account, 5 service notices, 6 interaction notices */
    type: number,
  },
} as const

export const readCountTable = {
  name: 'ReadCounts',
  columns: {
    id: localId,
    uid: number,
    chatId: number,
    /** Local id of the message */
    messageId: number,
  },
  uniqueTogether: ['uid', 'messageId'],
} as const

/** Friend requests, one per user */
export const NewTable = {
  name: 'News',
  columns: {
    id: serverId,
    name: requiredString,
    /** 1: accepted */
    status: number,
    createtime: number,
    updatetime: number,
    unread: number,
  },
} as const

/** Records of group calls and meetings */
export const CallTable = {
  name: 'Calls',
  columns: {
    id: localId,
    receiver: number,
    sender: number,
    video: number,
    audio: number,
    type: string,
    content: string,
    memberList: string,
    action: string,
    format: number,
    unread: number,
    /** Tag of the call or meeting */
    extra: string,
    enterTime: string,
    dueTime: string,
    title: string,
    description: string,
    callTime: string,
    createTime: number,
  },
} as const

export const MomentTable = {
  name: 'Moments',
  columns: {
    id: serverId,
    content: string,
    metadata: string,
    text: string,
    type: number,
    uid: number,
    createTime: number,
  },
} as const

export const CommentTable = {
  name: 'Comments',
  columns: {
    id: serverId,
    content: string,
    deleted: number,
    momentId: number,
    /** 0 comment, 1 reply, 2 like */
    type: number,
    uid: number,
    parentId: number,
    createTime: number,
  },
} as const

export const MomentRecordTable = {
  name: 'MomentRecords',
  columns: {
    id: serverId,
    sender: string,
    format: string,
    unread: number,
    /** 1: a comment or like for the user; 2: another event that concerns the user */
    isMe: number,
    uid: number,
    receiver: string,
    action: string,
    content: string,
    extra: string,
    title: string,
    timestamp: number,
  },
} as const
