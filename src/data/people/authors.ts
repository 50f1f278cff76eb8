import type { MessageRow } from '../types'
import type { Id } from '@/common/ids'
import { plainName } from '@/common/foreign'
import { sameId } from '@/common/ids'
import { siteinfo } from '@/config/siteinfo'
import { getAvatar } from '@/store/avatars'
import { useUser } from '@/store/user'
import { ACTION } from '@/wire/packets'

/** A user, a robot and an official account may have the same number. */
export interface Author {
  kind: 'user' | 'robot' | 'official' | 'app'
  id: number
}

/** What tells who wrote a message */
export type Written = Pick<MessageRow, 'type' | 'action' | 'sender' | 'extra'>

export function authorOf({ type, action, sender, extra }: Written): Author {
  switch (type) {
    case 'group':
      return { kind: action === ACTION.robotMessage ? 'robot' : 'user', id: extra }
    case 'chat':
      return { kind: 'user', id: sender }
    case 'official':
      // The account may have the user's own number: what the user writes to it names the user here.
      return sameId(extra, useUser().user?.id) ? { kind: 'user', id: extra } : { kind: 'official', id: sender }
    default:
      return { kind: 'app', id: sender }
  }
}

export function isOwn(row: Written): boolean {
  const { kind, id } = authorOf(row)
  return kind === 'user' && sameId(id, useUser().user?.id)
}

/** The server doesn't know it: an own message that hasn't arrived there, or a line of this device. */
export const isHereOnly = (row: MessageRow): boolean => row.isLocal === 1 || (isOwn(row) && (row.loading === 1 || row.fail > 0))

/**
 * What the user knows the author by: the remark, the name in the group, the name of today. Nothing for whom the user
 * doesn't know.
 */
export function knownName(row: Written, groupNames: Record<string, string> = {}): string {
  const { kind, id } = authorOf(row)
  const { aliasMap, names } = useUser()
  return kind === 'user' ? aliasMap[id] || groupNames[id] || names[id] || '' : ''
}

const remarkOf = (uid: Id | undefined): string | undefined => useUser().aliasMap[uid ?? '']

/** Somebody whom the server names goes by the remark that the user gave; the user himself by his name of today. */
export function remarkOr(uid: Id | undefined, name: string | null | undefined): string {
  const { user } = useUser()
  return remarkOf(uid) || plainName(sameId(uid, user?.id) ? user?.name : name)
}

/** What the user knows a member of a group by: the remark, else the name in the group. Others never read the remark. */
export const memberName = ({ uid, name, alias }: { uid: Id, name: string, alias?: string }): string => remarkOf(uid) || plainName(alias || name)

export function pictureOfAuthor(row: Written): string {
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
