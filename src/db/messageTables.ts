import { localId, number, serverId, someNumber, someString, string } from './definition'

/**
 * Names of tables and columns are what stands in users' files: they stay letter for letter.
 * A missing number is stored as -1, a missing text as the empty one. Times are in milliseconds.
 */

/** The chat that a message belongs to: a group, or the two who talk. Both directions of a talk have the same sum of ids. */
export const CHAT_OF_MESSAGE = `CASE type WHEN 'group' THEN sender ELSE sender + receiver END`

/** What the user has written and the server doesn't have; the user's id is to be bound. */
export const UNSENT = `(loading = 1 OR fail > 0) AND CASE type WHEN 'group' THEN extra ELSE sender END = ?`

export const MessageTable = {
  name: 'Messages',
  columns: {
    id: localId,
    /** 1: made on this device, the server never delivers it (the result line of a call). */
    isLocal: number,
    /** The server's id; a time in milliseconds while the message is on its way, and on rows that the server doesn't know. */
    messageId: { dataType: 'number', unique: true },
    uuid: string,
    /** Row of `Chatappendixs` with the local file that was sent; -1 when none. */
    appendixId: number,
    type: string,
    action: someString,
    callTime: string,
    /** Of the author */
    name: someString,
    /** JSON text of the quoted row */
    quote: string,
    /** The remark that the user gave to the author; in a group the member's name. */
    alias: string,
    format: someNumber,
    /** In a group the group itself */
    sender: someNumber,
    receiver: someNumber,
    /** In a group the member who wrote it */
    extra: number,
    title: string,
    content: someString,
    /** What a recalled message said, and in which format */
    backMsg: string,
    backFormat: number,
    /** Received: the user hasn't read it. Own: the other side hasn't. */
    unread: number,
    /** Members whose read receipt has come */
    readCount: number,
    /** Seconds that the message lives once it is read; 0 for ever. */
    age: number,
    ageBegineTime: number,
    loading: number,
    /** 1: not sent; 2: refused, the peer has blocked the user; 3: refused, the user is none of the peer's friends. */
    fail: number,
    timestamp: number,
    createtime: number,
    updatetime: number,
  },
  indexes: {
    messages_idx_chat: `(type, ${CHAT_OF_MESSAGE}, timestamp)`,
    // All that the badges ask for, so that thousands of unread messages of a muted group delay no other
    messages_idx_unread: '(type, sender, extra, action, receiver) WHERE unread = 1',
  },
} as const

/** The chats, as the first tab lists them: one for each peer */
export const ReplyTable = {
  name: 'Replys',
  columns: {
    id: localId,
    /** The peer: a user, a group, an official account or the source of notices. */
    sender: someNumber,
    receiver: someNumber,
    type: someString,
    action: someString,
    alias: string,
    motto: string,
    /** Server id of the latest message */
    messageId: number,
    name: string,
    age: number,
    notice: string,
    /** Owner of the group */
    uid: number,
    account: string,
    greet: string,
    description: string,
    webhook: string,
    badge: number,
    show: number,
    top: number,
    disturb: number,
    /** 1: the other side has ended the friendship, or the user has lost the group. */
    remove: number,
    /** JSON list of the members who mentioned the user */
    symbols: string,
    /** 1: all members of the group are muted. */
    state: number,
    /** When the chat began or was removed: only what comes later revives it. */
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
    /** Path of a local file, or the address of forwarded media */
    content: string,
  },
} as const

export const DisturbTable = {
  name: 'Disturbs',
  columns: {
    id: localId,
    targetId: number,
    /** 1 a user, 2 a group, 3 system notices, 4 an official account, 5 service notices, 6 interaction notices */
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

/** Friend requests, one for each person who asks */
export const NewTable = {
  name: 'News',
  columns: {
    id: serverId,
    name: someString,
    /** 1: accepted */
    status: number,
    createtime: number,
    updatetime: number,
    unread: number,
  },
} as const

/** Results of group calls, and meetings */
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
    /** Tag of the call or the meeting */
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
    /** 0 a comment, 1 a reply, 2 a like */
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
    /** 1: somebody commented or liked what concerns the user; 2: other news that concerns the user. */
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
