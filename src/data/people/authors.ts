import type { MessageRow } from '../types'
import type { Id } from '@/common/ids'
import { sameId } from '@/common/ids'
import { removeDirectionMarks } from '@/common/untrusted'
import { siteinfo } from '@/config/siteinfo'
import { getAvatar } from '@/store/avatars'
import { useUser } from '@/store/user'
import { ACTION } from '@/wire/packets'

/** A message's author. A user, a robot and an official account may have the same id, so `kind` is needed, too. */
export interface Author {
  kind: 'user' | 'robot' | 'official' | 'app'
  id: number
}

/** The fields that identify a message's author */
export type AuthorFields = Pick<MessageRow, 'type' | 'action' | 'sender' | 'extra'>

export function authorReferenceOfMessage({ type, action, sender, extra }: AuthorFields): Author {
  switch (type) {
    case 'group':
      return { kind: action === ACTION.robotMessage ? 'robot' : 'user', id: extra }
    case 'chat':
      return { kind: 'user', id: sender }
    case 'official':
      // `extra` is the user's id in messages that the user has sent to an official account.
      return sameId(extra, useUser().user?.id) ? { kind: 'user', id: extra } : { kind: 'official', id: sender }
    default:
      return { kind: 'app', id: sender }
  }
}

export function isOwnMessage(row: AuthorFields): boolean {
  const { kind, id } = authorReferenceOfMessage(row)
  return kind === 'user' && sameId(id, useUser().user?.id)
}

/** Whether a message exists only on this device, because it wasn't sent or is a local record, for example of a call */
export const isLocalOnlyMessage = (row: MessageRow): boolean => row.isLocal === 1 || (isOwnMessage(row) && (row.loading === 1 || row.fail > 0))

/**
 * Returns the author's name as the user knows it: remark, nickname in the group or current name; '' for strangers,
 * robots and official accounts.
 */
export function findSavedAuthorName(row: AuthorFields, groupNames: Record<string, string> = {}): string {
  const { kind, id } = authorReferenceOfMessage(row)
  const { aliasMap, names } = useUser()
  return kind === 'user' ? aliasMap[id] || groupNames[id] || names[id] || '' : ''
}

const remarkOf = (uid: Id | undefined): string | undefined => useUser().aliasMap[uid ?? '']

/** Returns the user's remark for somebody, or else the given name. For the signed-in user, returns the current name. */
export function displayNameOf(uid: Id | undefined, name: string | null | undefined): string {
  const { user } = useUser()
  return remarkOf(uid) || removeDirectionMarks(sameId(uid, user?.id) ? user?.name : name)
}

/**
 * Returns the name to display for a group member: the signed-in user's own name for this person (the remark), or else
 * the nickname in the group, or else the user name.
 */
export const memberDisplayName = ({ uid, name, alias }: { uid: Id, name: string, alias?: string }): string => remarkOf(uid) || removeDirectionMarks(alias || name)

export function avatarOfMessageAuthor(row: AuthorFields): string {
  const { kind, id } = authorReferenceOfMessage(row)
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
