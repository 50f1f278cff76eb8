import type { Id } from '@/common/ids'
import { reactive } from 'vue'
import { siteinfo } from '@/config/siteinfo'
import { getItem, setItem } from './cache'

type AvatarKey = `avatar_${Id}` | `group_${Id}`

/** Versions of the avatars that have changed since the start; reactive, so that displayed avatars update */
const versions = reactive(new Map<AvatarKey, number>())

/** Versions read from the storage, kept in memory so that scrolling through many avatars stays fast */
const storedVersions = new Map<AvatarKey, number>()

function versionOf(picture: AvatarKey): number {
  const version = versions.get(picture) ?? storedVersions.get(picture) ?? getItem(picture) ?? 0
  storedVersions.set(picture, version)
  return version
}

/** Adds the version to the URL of a changed avatar, so that the browser doesn't use its cached picture. */
function avatarUrl(path: string, id: Id, picture: AvatarKey): string {
  const version = versionOf(picture)
  return `${siteinfo.baseUrl}${path}${id}${version ? `?random=${version}` : ''}`
}

function increaseVersion(picture: AvatarKey): void {
  const version = versionOf(picture) + 1
  setItem(picture, version)
  versions.set(picture, version)
}

export function getAvatar(userId: Id | null | undefined): string {
  return userId ? avatarUrl(siteinfo.avatarConst, userId, `avatar_${userId}`) : ''
}

export function getGroupAvatar(groupId: Id): string {
  return avatarUrl(siteinfo.groupAvatar, groupId, `group_${groupId}`)
}

export const reloadAvatar = (userId: Id): void => increaseVersion(`avatar_${userId}`)
export const reloadGroupAvatar = (groupId: Id): void => increaseVersion(`group_${groupId}`)

export const getOfficialAvatar = (id: Id): string => `${siteinfo.baseUrl}${siteinfo.micro}${id}`
