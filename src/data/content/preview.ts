import type { ChatListRow } from '../chats/conversations'
import type { AuthorFields } from '../people/authors'
import type { MessageRow } from '../types'
import type { TextPiece } from '@/common/texts/splitByEmojisAndLinks'
import type { WithAction } from '@/wire/packets'
import { sameId } from '@/common/ids'
import { pickFieldsFromJson } from '@/common/schema'
import { markupToText } from '@/common/texts/markup'
import { splitByEmojisAndLinks } from '@/common/texts/splitByEmojisAndLinks'
import { useUser } from '@/store/user'
import { chatListLabelOf, FORMAT } from '@/wire/formats'
import { ACTION, createPacketMatcher, isCallPacket, packetDefinitionOf } from '@/wire/packets'
import { findSavedAuthorName, isOwnMessage } from '../people/authors'
import { replaceUnsupportedContent } from './messageLine'
import { parseMessageTitleJson } from './messageTitle'

/** The fields that previews read from the JSON content of messages, whatever their format */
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
const readContent = (content: unknown) => pickFieldsFromJson(content, CONTENT) ?? {}
type Content = ReturnType<typeof readContent>

/** Longest preview, in characters */
const MAX_LENGTH = 300
const GAP = '\u00A0\u00A0'
const EMPTY = '说点什么吧'

const isRecalled = createPacketMatcher('recalled', 'groupRecalled')
const isGroupCall = createPacketMatcher('groupVoiceCall', 'groupVideoCall')

/** Whether a message is a notice from the server. Its text already contains all names, so no author is added. */
function isServerNotice(row: WithAction): boolean {
  const { to, chat } = packetDefinitionOf(row) ?? {}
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
  const interaction = INTERACTIONS[`${type} ${childType}`] ?? INTERACTIONS[type]
  return interaction ? `${readContent(businessContent).sendUserName ?? ''}${interaction}` : ''
}

function redPacketNotice({ sendUId, getUid, sendUserName = '群成员', getUserName = '群成员', isOver }: Content, me?: number): string {
  const isSender = sameId(sendUId, me)
  const isReceiver = sameId(getUid, me)
  const emptyNotice = isSender && sameId(isOver, 1) ? ', 你的红包已被领完' : ''
  if (isSender && isReceiver)
    return `你领取了自己的红包${emptyNotice}`
  if (isReceiver)
    return `你领取了${sendUserName}的红包`
  return isSender ? `${getUserName}领取了你的红包${emptyNotice}` : ''
}

/** Returns the preview of formats that are shown without the author's name, such as links; otherwise undefined. */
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

/**
 * Appends details, such as a file's name, to a label such as "[文件]". Chats with unread messages show the number of
 * those before the label instead.
 */
const withDetails = (label: string, details: unknown, unread: boolean) => unread || !details ? label : `${label}${GAP}${details}`

function callText(action: string, { type, text }: Content, callTime: string | null, unread: boolean): string | undefined {
  if (!isCallPacket({ action }) || isGroupCall({ action }))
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
  const label = chatListLabelOf(format)
  switch (format) {
    case FORMAT.file:
      return withDetails(label!, content.name, unread)
    case FORMAT.place:
      return withDetails(label!, content.address, unread)
    case FORMAT.emoticon:
      return `[${content.name ?? '表情'}]`
    case FORMAT.redPacket:
      return withDetails(label!, content.title, false)
  }
  return label ?? callText(action, content, callTime, unread) ?? replaceUnsupportedContent({ format, content: text })
}

/** Returns the fields that identify the author of a message, or of the latest message if the row is a chat. */
function authorFieldsOf(row: ChatListRow | MessageRow): AuthorFields {
  return 'Messagesaction' in row
    ? { type: row.type, action: row.Messagesaction ?? '', sender: row.Messagessender ?? 0, extra: row.extra ?? 0 }
    : row
}

/** Returns the author's displayed name; for the user "您". Compares ids, because others may have the same name. */
function authorNameOf(row: ChatListRow | MessageRow): string {
  const authorFields = authorFieldsOf(row)
  if (isOwnMessage(authorFields))
    return '您'
  const title = parseMessageTitleJson(row.title).name
  const name = 'Messagesaction' in row && row.type !== 'chat' && row.Messagesname ? row.Messagesname : row.name
  return findSavedAuthorName(authorFields) || (row.type === 'group' && title) || name || title || ''
}

/** Returns the text of a message or a label such as "[图片]", without the author's name. Long texts aren't shortened. */
export function convertMessageToText({ action, format, content, callTime }: Pick<MessageRow, 'action' | 'format' | 'content' | 'callTime'>): string {
  return textWithoutAuthor(format, readContent(content), useUser().user?.id) ?? messageText(action, format, content, callTime, false)
}

/** Returns a preview in two parts: `plain` is displayed unchanged; in `formatted`, emojis are displayed as pictures. */
function splitPreview(row: ChatListRow | MessageRow): [plain: string, formatted?: string] {
  const me = useUser().user?.id
  const isChatRow = 'Messagesaction' in row
  const action = (isChatRow ? row.Messagesaction : row.action) ?? ''
  const format = Number(row.format)
  const { callTime } = row
  // Shortens the text before parsing it, because others can send very long ones.
  const content = format === FORMAT.text ? row.content?.slice(0, MAX_LENGTH) : row.content
  if (!content || action === ACTION.groupEntered)
    return [EMPTY]
  if (action === ACTION.interaction)
    return [interactionText(content)]
  if (isServerNotice({ action }))
    return ['', markupToText(content)]
  const badge = isChatRow ? row.badge : 0
  const count = badge > 0 ? `[${badge}条]` : ''
  const previewWithoutAuthor = textWithoutAuthor(format, readContent(content), me)
  if (previewWithoutAuthor !== undefined)
    return [count, previewWithoutAuthor]
  const author = authorNameOf(row)
  return [`${count}${author && `${author}：`}`, messageText(action, format, content, callTime, !!count)]
}

/**
 * Creates the one-line preview of a chat's latest message or of a quoted message, with the author's name. Never throws
 * on unreadable content.
 */
export function lastMessage(row: ChatListRow | MessageRow): TextPiece[] {
  const [plain, formatted = ''] = splitPreview(row).map(text => text!.slice(0, MAX_LENGTH).replace(/\s*\n\s*/g, ' '))
  const pieces = splitByEmojisAndLinks(formatted.trimEnd())
  return plain ? [{ kind: 'text', text: plain }, ...pieces] : pieces
}
