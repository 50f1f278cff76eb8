import type { ChatKind, ChatReference, NewMessage } from '../types'
import type { Database } from '@/db/database'
import type { RowInput } from '@/db/definition'
import type { ReplyTable } from '@/db/messageTables'
import { GroupTable, OfficialTable, UserTable } from '@/db/contactTables'
import { DisturbTable } from '@/db/messageTables'
import { select } from '@/db/queries'
import { MUTE_TYPE } from '@/wire/notification'
import { ACTION } from '@/wire/packets'

const ACTIONS: Partial<Record<ChatKind, string>> = { chat: ACTION.message, group: ACTION.groupMessage, official: ACTION.officialMessage }
const NOTICES = { system: '系统通知', service: '服务通知', interaction: '互动通知' }
const isNotice = (type: ChatKind): type is keyof typeof NOTICES => type in NOTICES

export type LatestMessage = Pick<NewMessage, 'type' | 'action' | 'sender' | 'receiver' | 'extra' | 'content' | 'messageId' | 'timestamp' | 'age'> & Partial<Pick<NewMessage, 'unread'>>

export interface NewChat {
  chat: ChatReference
  latest: LatestMessage
}

/** Loads names, notices and mute settings for new chats. Returns a function that looks them up by chat. */
async function loadPeers(chats: NewChat[], db: Database): Promise<(chat: ChatReference) => RowInput<typeof ReplyTable> | undefined> {
  const ids = (type: ChatKind) => ({ id: { in: chats.filter(({ chat }) => chat.type === type).map(({ chat }) => chat.id) } })
  const [users, groups, officials, muted] = await Promise.all([
    select(UserTable, ids('chat'), db),
    select(GroupTable, ids('group'), db),
    select(OfficialTable, ids('official'), db),
    select(DisturbTable, { type: { in: [MUTE_TYPE.system, MUTE_TYPE.service, MUTE_TYPE.interaction] } }, db),
  ])
  const records: Partial<Record<ChatKind, Map<number, RowInput<typeof ReplyTable>>>> = {
    chat: new Map(users.map(({ id, name, alias, motto, disturb }) => [id, { name, alias, motto, disturb }])),
    group: new Map(groups.map(({ id, name, notice, disturb, uid, state }) => [id, { name, notice, disturb, uid, state }])),
    official: new Map(officials.map(({ id, name, account, greet, description, webhook, disturb }) =>
      [id, { name, account, greet, description, webhook, disturb }])),
  }
  return ({ type, id }) => isNotice(type) ? { name: NOTICES[type], disturb: muted.some(one => one.type === MUTE_TYPE[type]) } : records[type]!.get(id)
}

/** Creates the rows of new chats without saving them. Their badges start at 0 and are counted after saving. */
export async function replyBody(chats: NewChat[], db: Database): Promise<RowInput<typeof ReplyTable>[]> {
  const recordOf = await loadPeers(chats, db)
  return chats.map(({ chat, latest }) => ({
    disturb: 0,
    ...recordOf(chat),
    sender: chat.id,
    receiver: db.userId,
    type: chat.type,
    action: ACTIONS[chat.type] ?? latest.action,
    messageId: latest.messageId,
    age: latest.age,
    badge: 0,
    show: 0,
    top: 0,
    remove: 0,
    timestamp: latest.timestamp,
    createtime: latest.timestamp,
    updatetime: latest.timestamp,
  }))
}
