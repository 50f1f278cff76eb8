import type { MessageRow } from '../types'
import type { Id } from '@/common/ids'
import { sameId } from '@/common/ids'
import { cleanName } from '@/common/untrusted'
import { siteinfo } from '@/config/siteinfo'
import { getAvatar } from '@/store/avatars'
import { useUser } from '@/store/user'
import { ACTION } from '@/wire/packets'

/** Needed because a user, a robot and an official account may have the same id. */
export interface Author {
  kind: 'user' | 'robot' | 'official' | 'app'
  id: number
}

/** The fields that identify a message's author */
export type AuthorFields = Pick<MessageRow, 'type' | 'action' | 'sender' | 'extra'>

export function authorOf({ type, action, sender, extra }: AuthorFields): Author {
  switch (type) {
    case 'group':
      return { kind: action === ACTION.robotMessage ? 'robot' : 'user', id: extra }
    case 'chat':
      return { kind: 'user', id: sender }
    case 'official':
      // The user's own messages to an official account have the user's id here.
      return sameId(extra, useUser().user?.id) ? { kind: 'user', id: extra } : { kind: 'official', id: sender }
    default:
      return { kind: 'app', id: sender }
  }
}

export function isOwn(row: AuthorFields): boolean {
  const { kind, id } = authorOf(row)
  return kind === 'user' && sameId(id, useUser().user?.id)
}

/** Whether the message exists only on this device: unsent, or a local notice */
export const isLocalOnly = (row: MessageRow): boolean => row.isLocal === 1 || (isOwn(row) && (row.loading === 1 || row.fail > 0))

/** The author's name as the user knows it: the remark, the name in the group or the current name. Empty for strangers. */
export function savedNameOf(row: AuthorFields, groupNames: Record<string, string> = {}): string {
  const { kind, id } = authorOf(row)
  const { aliasMap, names } = useUser()
  return kind === 'user' ? aliasMap[id] || groupNames[id] || names[id] || '' : ''
}

const remarkOf = (uid: Id | undefined): string | undefined => useUser().aliasMap[uid ?? '']

/** Returns the user's remark for somebody, or else the given name. For the signed-in user, returns the current name. */
export function displayNameOf(uid: Id | undefined, name: string | null | undefined): string {
  const { user } = useUser()
  return remarkOf(uid) || cleanName(sameId(uid, user?.id) ? user?.name : name)
}

/** A group member's displayed name: the user's own remark, or else the nickname in the group */
export const memberDisplayName = ({ uid, name, alias }: { uid: Id, name: string, alias?: string }): string => remarkOf(uid) || cleanName(alias || name)

export function avatarOfAuthor(row: AuthorFields): string {
  const { kind, id } = authorOf(row)
  switch (kind) {
    case 'user':
      return getAvatar(id)
    case 'robot':
      return `${siteinfo.baseUrl}${siteinfo.robotAcatar}${id}`
    case 'official':
      return `${siteinfo.baseUrl}${siteinfo.micro}${id}`
    case 'app':
      return `/static/${row.type}.svg`
  }
}
