import type { Id } from '@/common/ids'
import { reactive } from 'vue'
import { siteinfo } from '@/config/siteinfo'
import { getItem, setItem } from './cache'

type Picture = `avatar_${Id}` | `group_${Id}`

/** How often each picture has changed. Whoever shows one shows the next as well. */
const versions = reactive(new Map<Picture, number>())

/** What the shell has kept, once it was asked: a list that flies by asks for each row. */
const kept = new Map<Picture, number>()

function versionOf(picture: Picture): number {
  const version = versions.get(picture) ?? kept.get(picture) ?? getItem(picture) ?? 0
  kept.set(picture, version)
  return version
}

/** A picture that has changed is fetched under a new address, or the browser would show the old one from its store. */
function addressOf(path: string, id: Id, picture: Picture): string {
  const version = versionOf(picture)
  return `${siteinfo.baseUrl}${path}${id}${version ? `?random=${version}` : ''}`
}

function renew(picture: Picture): void {
  const version = versionOf(picture) + 1
  setItem(picture, version)
  versions.set(picture, version)
}

export function getAvatar(userId: Id | null | undefined): string {
  return userId ? addressOf(siteinfo.avatarConst, userId, `avatar_${userId}`) : ''
}

export function getGroupAvatar(groupId: Id): string {
  return addressOf(siteinfo.groupAvatar, groupId, `group_${groupId}`)
}

export const renewAvatar = (userId: Id): void => renew(`avatar_${userId}`)
export const renewGroupAvatar = (groupId: Id): void => renew(`group_${groupId}`)

export const getOfficialPicture = (id: Id): string => `${siteinfo.baseUrl}${siteinfo.micro}${id}`
