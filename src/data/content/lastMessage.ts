import type { ListedChat } from '../chats/conversations'
import type { Written } from '../people/authors'
import type { MessageRow } from '../types'
import type { TextPiece } from '@/common/texts/text'
import type { WithAction } from '@/wire/packets'
import { sameId } from '@/common/ids'
import { readFields } from '@/common/read'
import { readMarkup } from '@/common/texts/markup'
import { splitText } from '@/common/texts/text'
import { useUser } from '@/store/user'
import { FORMAT, listedAs } from '@/wire/formats'
import { ACTION, isOfCall, kindOf, packetIs } from '@/wire/packets'
import { isOwn, knownName } from '../people/authors'
import { saidIn } from './messageLabel'
import { readTitle } from './messageTitle'

/** All that a line tells of any content */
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

/** One line shows less. */
const LONGEST = 300
const GAP = '\u00A0\u00A0'
const EMPTY = '说点什么吧'

const isRecalled = packetIs('recalled', 'groupRecalled')
const isGroupCall = packetIs('groupVoiceCall', 'groupVideoCall')

/** What happened, told by the server: the line names people by itself. */
function isNotice(row: WithAction): boolean {
  const { to, chat } = kindOf(row) ?? {}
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

function interaction(content: string): string {
  const { type = '', childType, businessContent } = readContent(content)
  const what = INTERACTIONS[`${type} ${childType}`] ?? INTERACTIONS[type]
  return what ? `${readContent(businessContent).sendUserName ?? ''}${what}` : ''
}

function redPacketNotice({ sendUId, getUid, sendUserName = '群成员', getUserName = '群成员', isOver }: Content, me?: number): string {
  const sent = sameId(sendUId, me)
  const got = sameId(getUid, me)
  const all = sent && sameId(isOver, 1) ? ', 你的红包已被领完' : ''
  if (sent && got)
    return `你领取了自己的红包${all}`
  if (got)
    return `你领取了${sendUserName}的红包`
  return sent ? `${getUserName}领取了你的红包${all}` : ''
}

/** Formats that speak for themselves, without an author before them */
function headline(format: number, content: Content, me?: number): string | undefined {
  switch (format) {
    case FORMAT.link:
      return content.title ?? listedAs(format)
    case FORMAT.articles:
      return readContent(content.banner).title ?? listedAs(format)
    case FORMAT.redPacketTaken:
      return redPacketNotice(content, me)
  }
}

/** A tag, and behind it what it is about; while there is something unread the tag has to do. */
const tagged = (tag: string, about: unknown, unread: boolean) => unread || !about ? tag : `${tag}${GAP}${about}`

function call(action: string, { type, text }: Content, callTime: string | null, unread: boolean): string | undefined {
  if (!isOfCall({ action }) || isGroupCall({ action }))
    return undefined
  if (type === 'voice' || type === 'voiced')
    return tagged('[语音通话]', callTime || text, unread)
  if (type === 'video' || type === 'videod')
    return tagged('[视频通话]', callTime || text, unread)
}

function said(action: string, format: number, text: string, callTime: string | null, unread: boolean): string {
  const content = readContent(text)
  if (action === ACTION.robotMessage && !format)
    return readMarkup(text)
  if (isRecalled({ action }))
    return `${GAP}撤回了一条消息`
  const tag = listedAs(format)
  switch (format) {
    case FORMAT.file:
      return tagged(tag!, content.name, unread)
    case FORMAT.place:
      return tagged(tag!, content.address, unread)
    case FORMAT.emoticon:
      return `[${content.name ?? '表情'}]`
    case FORMAT.redPacket:
      return tagged(tag!, content.title, false)
  }
  return tag ?? call(action, content, callTime, unread) ?? saidIn({ format, content: text })
}

/** What tells who wrote it, of a message or of the latest one of a chat */
function writtenIn(row: ListedChat | MessageRow): Written {
  return 'Messagesaction' in row
    ? { type: row.type, action: row.Messagesaction ?? '', sender: row.Messagessender ?? 0, extra: row.extra ?? 0 }
    : row
}

/** Who wrote it; others may have the user's name. */
function calledIn(row: ListedChat | MessageRow): string {
  const written = writtenIn(row)
  if (isOwn(written))
    return '您'
  const title = readTitle(row.title).name
  const name = 'Messagesaction' in row && row.type !== 'chat' && row.Messagesname ? row.Messagesname : row.name
  return knownName(written) || (row.type === 'group' && title) || name || title || ''
}

/** What a message is, without its author */
export function labelOf({ action, format, content, callTime }: Pick<MessageRow, 'action' | 'format' | 'content' | 'callTime'>): string {
  return headline(format, readContent(content), useUser().user?.id) ?? said(action, format, content, callTime, false)
}

/** The line in two parts: `plain` is shown as it is, `said` is what somebody wrote, with faces and marks */
function preview(row: ListedChat | MessageRow): [plain: string, said?: string] {
  const me = useUser().user?.id
  const listed = 'Messagesaction' in row
  const action = (listed ? row.Messagesaction : row.action) ?? ''
  const format = Number(row.format)
  const { callTime } = row
  // Foreign text is cut before anything is looked for in it.
  const content = format === FORMAT.text ? row.content?.slice(0, LONGEST) : row.content
  if (!content || action === ACTION.groupEntered)
    return [EMPTY]
  if (action === ACTION.interaction)
    return [interaction(content)]
  if (isNotice({ action }))
    return ['', readMarkup(content)]
  const badge = listed ? row.badge : 0
  const count = badge > 0 ? `[${badge}条]` : ''
  const alone = headline(format, readContent(content), me)
  if (alone !== undefined)
    return [count, alone]
  const author = calledIn(row)
  return [`${count}${author && `${author}：`}`, said(action, format, content, callTime, !!count)]
}

/** One line about the latest message of a chat, or about a quoted message; content that can't be read never breaks a list. */
export function lastMessage(row: ListedChat | MessageRow): TextPiece[] {
  const [plain, said = ''] = preview(row).map(text => text!.slice(0, LONGEST).replace(/\s*\n\s*/g, ' '))
  const pieces = splitText(said.trimEnd())
  return plain ? [{ kind: 'text', text: plain }, ...pieces] : pieces
}
