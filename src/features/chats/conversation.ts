import type { ChatListRow } from '@/data/chats/conversations'
import type { PageParams } from '@/frame/stack/urls'
import { tryParseJson } from '@/common/json'
import { siteinfo } from '@/config/siteinfo'
import { parseMessageTitleJson } from '@/data/content/messageTitle'
import { isOwnMessage } from '@/data/people/authors'
import { getAvatar, getGroupAvatar } from '@/store/avatars'
import { isBeingSent } from '@/store/sendingMessages'
import { ACTION } from '@/wire/packets'
import { isKnownAsCustomerService } from './customerService'

const CUSTOMER_SERVICE = 1
const ORDINARY_USER = '3'

const titleOf = (row: ChatListRow) => parseMessageTitleJson(row.title)

/** The key contains the chat's type, because a user and a group may have the same id. */
export const chatRowKey = (row: ChatListRow): string => `${row.type}-${row.sender}`

export function chatNameOf(row: ChatListRow): string {
  if (row.type !== 'chat')
    return row.name
  return row.alias || row.name || titleOf(row).name || ''
}

const NOTICE_PICTURES: Record<string, string> = {
  system: '/static/system.svg',
  service: '/static/service.svg',
  interaction: '/static/interaction.svg',
}

export function chatPictureOf(row: ChatListRow): string {
  if (row.type === 'group')
    return getGroupAvatar(row.sender)
  if (row.type === 'official')
    return `${siteinfo.baseUrl}${siteinfo.micro}${row.sender}`
  return NOTICE_PICTURES[row.type] ?? getAvatar(row.sender)
}

/** The small label beside a chat's name, such as "群聊" for a group */
export interface ChatTypeLabel {
  text: string
  icon: string
  color: string
}

export function chatTypeLabelOf(row: ChatListRow): ChatTypeLabel | undefined {
  if (row.type === 'group')
    return { text: '群聊', icon: '/static/group_icon2.svg', color: '#0063c4' }
  if (row.type in NOTICE_PICTURES)
    return { text: '官方', icon: '/static/offical_icon.svg', color: '#a94a0b' }
  if (row.type === 'chat' && Number(titleOf(row).userType) === CUSTOMER_SERVICE && isKnownAsCustomerService(row.sender))
    return { text: '客服', icon: '/static/customer_service_icon.svg', color: '#057a56' }
}

export function hasUnreadMention(row: ChatListRow): boolean {
  const mentions = tryParseJson<unknown[]>(row.symbols)
  return Array.isArray(mentions) && mentions.length > 0
}

/** Whether the chat's latest message is the user's own and wasn't sent: it failed, or the app was closed meanwhile. */
export function hasLatestMessageFailed(row: ChatListRow): boolean {
  const { type, Messagesaction, Messagessender, extra, uuid, loading, fail } = row
  if (!uuid || !isOwnMessage({ type, action: Messagesaction ?? '', sender: Messagessender ?? 0, extra: extra ?? 0 }))
    return false
  return fail ? true : loading === 1 && !isBeingSent({ uuid })
}

/** Returns the URL and parameters of the page that a tap on the chat opens. */
export function chatPageOf(row: ChatListRow): [url: string, params: PageParams] {
  const id = row.sender
  const action = row.action
  if (action === ACTION.interaction)
    return ['/pages/dynamics/information', { id, action }]
  if (action === ACTION.officialMessage)
    return ['/pages/officialAccount/index', { id, action }]
  const { name, userType } = titleOf(row)
  return ['/pages/dialog/index', {
    id,
    action,
    user_name: row.alias || row.name || name || '',
    userType: userType && Number(userType) !== 0 ? userType : ORDINARY_USER,
  }]
}
