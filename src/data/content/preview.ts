import type { ChatListRow } from '../chats/conversations'
import type { AuthorFields } from '../people/authors'
import type { MessageRow } from '../types'
import type { TextPiece } from '@/common/texts/splitText'
import type { WithAction } from '@/wire/packets'
import { sameId } from '@/common/ids'
import { readFields } from '@/common/schema'
import { markupToText } from '@/common/texts/markup'
import { splitText } from '@/common/texts/splitText'
import { useUser } from '@/store/user'
import { chatListLabelOf, FORMAT } from '@/wire/formats'
import { ACTION, belongsToCall, createPacketMatcher, packetKindOf } from '@/wire/packets'
import { isOwn, savedNameOf } from '../people/authors'
import { textOrPlaceholder } from './messageLine'
import { parseMessageTitle } from './messageTitle'

/** The fields of all kinds of contents that a preview can show */
const CONTENT = {
  title: 'name',
  name: 'name',
  address: 'name',
  type: 'text',
  text: 'name',
  banner: 'object',
  childType: 'text',
  businessContent: 'object',
  sendUserName: 'name',
  getUserName: 'name',
  sendUId: 'number',
  getUid: 'number',
  isOver: 'number',
} as const
const readContent = (content: unknown) => readFields(content, CONTENT) ?? {}
type Content = ReturnType<typeof readContent>

/** A preview never shows more characters. */
const MAX_LENGTH = 300
const GAP = '\u00A0\u00A0'
const EMPTY = '说点什么吧'

const isRecalled = createPacketMatcher('recalled', 'groupRecalled')
const isGroupCall = createPacketMatcher('groupVoiceCall', 'groupVideoCall')

/** Notices from the server, whose text includes all names */
function isServerNotice(row: WithAction): boolean {
  const { to, chat } = packetKindOf(row) ?? {}
  return chat === 'system' || chat === 'service' || (chat === 'group' && to === 'events' && !isRecalled(row))
}

const INTERACTIONS: Record<string, string> = {
  '1 10': '赞了你的作品',
  '1 11': '赞了你的评论',
  '2': '关注了你',
  '3 30': '评论了你',
  '3 31': '回复了你',
  '5': '收藏了你的作品',
}

function interactionText(content: string): string {
  const { type = '', childType, businessContent } = readContent(content)
  const what = INTERACTIONS[`${type} ${childType}`] ?? INTERACTIONS[type]
  return what ? `${readContent(businessContent).sendUserName ?? ''}${what}` : ''
}

function redPacketNotice({ sendUId, getUid, sendUserName = '群成员', getUserName = '群成员', isOver }: Content, me?: number): string {
  const isSender = sameId(sendUId, me)
  const isReceiver = sameId(getUid, me)
  const all = isSender && sameId(isOver, 1) ? ', 你的红包已被领完' : ''
  if (isSender && isReceiver)
    return `你领取了自己的红包${all}`
  if (isReceiver)
    return `你领取了${sendUserName}的红包`
  return isSender ? `${getUserName}领取了你的红包${all}` : ''
}

/** Texts that are shown without the author's name */
function textWithoutAuthor(format: number, content: Content, me?: number): string | undefined {
  switch (format) {
    case FORMAT.link:
      return content.title ?? chatListLabelOf(format)
    case FORMAT.articles:
      return readContent(content.banner).title ?? chatListLabelOf(format)
    case FORMAT.redPacketTaken:
      return redPacketNotice(content, me)
  }
}

/** Appends details to a label such as "[file]", unless there are unread messages. */
const withDetails = (tag: string, about: unknown, unread: boolean) => unread || !about ? tag : `${tag}${GAP}${about}`

function callText(action: string, { type, text }: Content, callTime: string | null, unread: boolean): string | undefined {
  if (!belongsToCall({ action }) || isGroupCall({ action }))
    return undefined
  if (type === 'voice' || type === 'voiced')
    return withDetails('[语音通话]', callTime || text, unread)
  if (type === 'video' || type === 'videod')
    return withDetails('[视频通话]', callTime || text, unread)
}

function messageText(action: string, format: number, text: string, callTime: string | null, unread: boolean): string {
  const content = readContent(text)
  if (action === ACTION.robotMessage && !format)
    return markupToText(text)
  if (isRecalled({ action }))
    return `${GAP}撤回了一条消息`
  const tag = chatListLabelOf(format)
  switch (format) {
    case FORMAT.file:
      return withDetails(tag!, content.name, unread)
    case FORMAT.place:
      return withDetails(tag!, content.address, unread)
    case FORMAT.emoticon:
      return `[${content.name ?? '表情'}]`
    case FORMAT.redPacket:
      return withDetails(tag!, content.title, false)
  }
  return tag ?? callText(action, content, callTime, unread) ?? textOrPlaceholder({ format, content: text })
}

/** The fields that identify the author of a message or of a chat's latest one */
function authorFieldsOf(row: ChatListRow | MessageRow): AuthorFields {
  return 'Messagesaction' in row
    ? { type: row.type, action: row.Messagesaction ?? '', sender: row.Messagessender ?? 0, extra: row.extra ?? 0 }
    : row
}

/** The author's displayed name. Compares ids, because others may have the user's name. */
function authorNameOf(row: ChatListRow | MessageRow): string {
  const written = authorFieldsOf(row)
  if (isOwn(written))
    return '您'
  const title = parseMessageTitle(row.title).name
  const name = 'Messagesaction' in row && row.type !== 'chat' && row.Messagesname ? row.Messagesname : row.name
  return savedNameOf(written) || (row.type === 'group' && title) || name || title || ''
}

/** A message as one line, without its author */
export function messagePreviewOf({ action, format, content, callTime }: Pick<MessageRow, 'action' | 'format' | 'content' | 'callTime'>): string {
  return textWithoutAuthor(format, readContent(content), useUser().user?.id) ?? messageText(action, format, content, callTime, false)
}

/** Returns a preview in two parts: `plain` is displayed unchanged; in `formatted`, emojis are displayed as pictures. */
function splitPreview(row: ChatListRow | MessageRow): [plain: string, formatted?: string] {
  const me = useUser().user?.id
  const listed = 'Messagesaction' in row
  const action = (listed ? row.Messagesaction : row.action) ?? ''
  const format = Number(row.format)
  const { callTime } = row
  // Foreign text is shortened before it is searched.
  const content = format === FORMAT.text ? row.content?.slice(0, MAX_LENGTH) : row.content
  if (!content || action === ACTION.groupEntered)
    return [EMPTY]
  if (action === ACTION.interaction)
    return [interactionText(content)]
  if (isServerNotice({ action }))
    return ['', markupToText(content)]
  const badge = listed ? row.badge : 0
  const count = badge > 0 ? `[${badge}条]` : ''
  const alone = textWithoutAuthor(format, readContent(content), me)
  if (alone !== undefined)
    return [count, alone]
  const author = authorNameOf(row)
  return [`${count}${author && `${author}：`}`, messageText(action, format, content, callTime, !!count)]
}

/** Creates the one-line preview of a chat's latest message or of a quoted message. Never throws on unreadable content. */
export function lastMessage(row: ChatListRow | MessageRow): TextPiece[] {
  const [plain, formatted = ''] = splitPreview(row).map(text => text!.slice(0, MAX_LENGTH).replace(/\s*\n\s*/g, ' '))
  const pieces = splitText(formatted.trimEnd())
  return plain ? [{ kind: 'text', text: plain }, ...pieces] : pieces
}
