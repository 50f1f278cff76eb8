import type { Id } from '@/common/ids'
import { siteinfo } from '@/config/siteinfo'
import { getItem } from './cache'

/** The version grows with each new picture, so that the old one isn't shown from the browser's store. */
function pictureAddress(path: string, id: Id, version: number | undefined): string {
  return `${siteinfo.baseUrl}${path}${id}${version ? `?random=${version}` : ''}`
}

export function getAvatar(userId: Id | null | undefined): string {
  return userId ? pictureAddress(siteinfo.avatarConst, userId, getItem(`avatar_${userId}`)) : ''
}

export function getGroupAvatar(groupId: Id): string {
  return pictureAddress(siteinfo.groupAvatar, groupId, getItem(`group_${groupId}`))
}
