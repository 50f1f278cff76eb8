import { integer, localId, requiredInteger, requiredString, serverId, string } from './definition'

/**
 * Table and column names are used in existing database files and mustn't change. Missing numbers are stored as -1,
 * missing texts as ''. Times are in milliseconds.
 */

/**
 * SQL expression that identifies a message's chat: the group's id, or the sum of both users' ids, which is equal in
 * both directions.
 */
export const CHAT_OF_MESSAGE = `CASE type WHEN 'group' THEN sender ELSE sender + receiver END`

/** SQL condition for the user's own messages that are being sent or have failed. Its parameter is the user's id. */
export const IS_UNSENT = `(loading = 1 OR fail > 0) AND CASE type WHEN 'group' THEN extra ELSE sender END = ?`

export const MessageTable = {
  name: 'Messages',
  columns: {
    id: localId,
    /** 1: created on this device and unknown to the server, such as the record of a call */
    isLocal: integer,
    /** The server's id. Until it is known, and for local messages, a timestamp. */
    messageId: { dataType: 'number', unique: true },
    uuid: string,
    /** Id of the row in `Chatappendixs` with the sent file; -1 if none */
    appendixId: integer,
    type: string,
    action: requiredString,
    callTime: string,
    /** The author's name */
    name: requiredString,
    /** JSON of the quoted message */
    quote: string,
    /** The user's remark for the author, or in groups the author's name */
    alias: string,
    format: requiredInteger,
    /** The author's id; in groups, the group's id */
    sender: requiredInteger,
    receiver: requiredInteger,
    /** In groups, the author's id, because `sender` is the group */
    extra: integer,
    title: string,
    content: requiredString,
    /** The text and format of a message before it was recalled */
    backMsg: string,
    backFormat: integer,
    /** 1: unread. For received messages, by the user; for own ones, by the recipient. */
    unread: integer,
    /** In groups, the number of members who have read the message */
    readCount: integer,
    /** Seconds until the message disappears after it was read; 0: never */
    age: integer,
    ageBegineTime: integer,
    loading: integer,
    /** 1: not sent; 2: the peer has blocked the user; 3: the peer isn't a friend. */
    fail: integer,
    timestamp: integer,
    createtime: integer,
    updatetime: integer,
  },
  indexes: {
    messages_idx_chat: `(type, ${CHAT_OF_MESSAGE}, timestamp)`,
    // Contains all columns needed to count unread messages, so that SQLite needn't read the messages themselves.
    messages_idx_unread: '(type, sender, extra, action, receiver) WHERE unread = 1',
  },
} as const

/** The chat list, with one row per peer */
export const ReplyTable = {
  name: 'Replys',
  columns: {
    id: localId,
    /** The peer: a user, group or official account, or the source of notices */
    sender: requiredInteger,
    receiver: requiredInteger,
    type: requiredString,
    action: requiredString,
    alias: string,
    motto: string,
    /** Server id of the latest message */
    messageId: integer,
    name: string,
    age: integer,
    notice: string,
    /** In groups, the id of the owner */
    uid: integer,
    account: string,
    greet: string,
    description: string,
    webhook: string,
    badge: integer,
    show: integer,
    top: integer,
    disturb: integer,
    /** 1: the friendship or membership has ended. */
    remove: integer,
    /** JSON list of the members who have mentioned the user; emptied when the user has seen the messages */
    symbols: string,
    /** In groups, 1: only the owner and managers can write. */
    state: integer,
    /**
     * Server time when the chat was created, or when the friendship or membership ended. After that end, only later
     * messages reactivate the chat.
     */
    timestamp: integer,
    createtime: integer,
    /** Time of the latest message */
    updatetime: integer,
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
    /** Path of a message's file. The app only reads this table; `features/files/outbox.ts` stores the files to send. */
    content: string,
  },
} as const

export const DisturbTable = {
  name: 'Disturbs',
  columns: {
    id: localId,
    targetId: integer,
    /** Muted: 1 user, 2 group, 3 system notices, 4 official account, 5 service notices, 6 interaction notices */
    type: integer,
  },
} as const

export const readCountTable = {
  name: 'ReadCounts',
  columns: {
    id: localId,
    uid: integer,
    chatId: integer,
    /** `id` of the row in `Messages`, not the id on the server */
    messageId: integer,
  },
  uniqueTogether: ['uid', 'messageId'],
} as const

/** Friend requests to the user, at most one per sender */
export const NewTable = {
  name: 'News',
  columns: {
    id: serverId,
    name: requiredString,
    /** 1: the user has accepted this friend request. */
    status: integer,
    createtime: integer,
    updatetime: integer,
    unread: integer,
  },
} as const

/** Records of group calls and meetings */
export const CallTable = {
  name: 'Calls',
  columns: {
    id: localId,
    receiver: integer,
    sender: integer,
    video: integer,
    audio: integer,
    type: string,
    content: string,
    memberList: string,
    action: string,
    format: integer,
    unread: integer,
    /** Tag that identifies the group call or meeting */
    extra: string,
    enterTime: string,
    dueTime: string,
    title: string,
    description: string,
    callTime: string,
    createTime: integer,
  },
} as const

export const MomentTable = {
  name: 'Moments',
  columns: {
    id: serverId,
    content: string,
    metadata: string,
    text: string,
    type: integer,
    uid: integer,
    createTime: integer,
  },
} as const

export const CommentTable = {
  name: 'Comments',
  columns: {
    id: serverId,
    content: string,
    deleted: integer,
    momentId: integer,
    /** 0 comment, 1 reply, 2 like */
    type: integer,
    uid: integer,
    parentId: integer,
    createTime: integer,
  },
} as const

export const MomentRecordTable = {
  name: 'MomentRecords',
  columns: {
    id: serverId,
    sender: string,
    format: string,
    unread: integer,
    /** One of `MOMENT_RELEVANCE` */
    isMe: integer,
    uid: integer,
    receiver: string,
    action: string,
    content: string,
    extra: string,
    title: string,
    timestamp: integer,
  },
} as const
