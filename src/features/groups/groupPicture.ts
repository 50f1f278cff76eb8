import type { Id } from '@/common/ids'
import { uploadFile } from '@/api/file'
import { getGroupInfo } from '@/api/group'
import { sameId } from '@/common/ids'
import { siteinfo } from '@/config/siteinfo'
import { getAvatar, getGroupAvatar, reloadGroupAvatar } from '@/store/avatars'
import { getItem, setItem } from '@/store/cache'
import { useUser } from '@/store/user'

declare module '@/store/cache' {
  interface StoredValues {
    /**
     * Group pictures created by this device, by the group's id: the members displayed on each, and a hash of the
     * picture
     */
    [drawn: `${Id}_DRAWN`]: Record<string, { members: Id[], print: string }>
  }
}

const storageKey = () => `${useUser().user!.id}_DRAWN` as const

const SIDE_PX = 300
const MAX_AVATARS = 9

export interface AvatarTile {
  x: number
  y: number
  /** `x`, `y` and `size` are fractions of the side of the group's picture. */
  size: number
}

/** Arranges the members' avatars on a group's picture in centred rows; an incomplete row comes first. */
function arrangeAvatars(members: number): AvatarTile[] {
  const count = Math.max(1, Math.min(members, MAX_AVATARS))
  const [inRow, size, gap] = count > 4 ? [3, 0.3, 0.02] : count > 1 ? [2, 0.47, 0.02] : [1, 0.98, 0]
  const rows = Math.ceil(count / inRow)
  const onTop = count - (rows - 1) * inRow
  return Array.from({ length: count }, (_, place) => {
    const row = place < onTop ? 0 : Math.floor((place - onTop) / inRow) + 1
    const [columns, column] = row ? [inRow, (place - onTop) % inRow] : [onTop, place]
    const start = (length: number) => (1 - length * size - (length - 1) * gap) / 2
    return { x: start(columns) + column * (size + gap), y: start(rows) + row * (size + gap), size }
  })
}

async function loadImage(address: string): Promise<HTMLImageElement> {
  const picture = new Image()
  // Without `crossOrigin`, the canvas couldn't be exported once a picture from another host is drawn on it.
  picture.crossOrigin = 'anonymous'
  picture.src = address
  await picture.decode()
  return picture
}

export async function setGroupPicture(groupId: Id, picture: Blob, quiet = false): Promise<void> {
  await uploadFile(siteinfo.groupIconBucket, picture, String(groupId), { quiet })
  reloadGroupAvatar(groupId)
}

/** Draws a group's picture from its members' avatars and uploads it. */
export async function drawAndSetGroupPicture(groupId: Id, members: Id[]): Promise<void> {
  const canvas = document.createElement('canvas')
  canvas.width = canvas.height = SIDE_PX
  const pen = canvas.getContext('2d')!
  pen.fillStyle = '#e6eaed'
  pen.fillRect(0, 0, SIDE_PX, SIDE_PX)
  const avatars = await Promise.all(members.slice(0, MAX_AVATARS).map(uid => loadImage(getAvatar(uid)).catch(() => loadImage('/static/login/user_icon_A.svg'))))
  arrangeAvatars(avatars.length).forEach(({ x, y, size }, place) => pen.drawImage(avatars[place], x * SIDE_PX, y * SIDE_PX, size * SIDE_PX, size * SIDE_PX))
  const picture = await new Promise<Blob | null>(done => canvas.toBlob(done, 'image/png'))
  await setGroupPicture(groupId, picture!, true)
  const key = storageKey()
  setItem(key, { ...getItem(key), [groupId]: { members: members.slice(0, MAX_AVATARS), print: await hashOfGroupPicture(groupId) } })
}

/** Returns a hash of the group's picture on the server, to detect whether somebody has replaced it. */
async function hashOfGroupPicture(groupId: Id): Promise<string> {
  const response = await fetch(getGroupAvatar(groupId), { cache: 'reload' })
  const hash = await crypto.subtle.digest('SHA-256', await response.arrayBuffer())
  return btoa(String.fromCharCode(...new Uint8Array(hash)))
}

/** Returns the current members of a group if the user is its owner or a manager, otherwise undefined. */
async function fetchMembersIfManager(groupId: Id): Promise<Id[] | undefined> {
  const { data: group } = await getGroupInfo(groupId, true)
  const leaders = [group?.uid, ...group?.manageList?.map(({ uid }) => uid) ?? []]
  return leaders.some(uid => sameId(uid, useUser().user?.id)) ? group?.memberPage?.content.map(({ uid }) => uid) : undefined
}

/**
 * After a user's avatar has changed, redraws the group pictures that this device has created with it. Skips pictures
 * that somebody has replaced since.
 */
export async function redrawGroupPicturesOfMember(uid: Id): Promise<void> {
  const key = storageKey()
  const affectedPictures = Object.entries(getItem(key) ?? {}).filter(([, { members }]) => members.some(id => sameId(id, uid)))
  for (const [groupId, { print }] of affectedPictures) {
    try {
      const members = await fetchMembersIfManager(groupId)
      if (members && await hashOfGroupPicture(groupId) === print)
        await drawAndSetGroupPicture(groupId, members)
    }
    catch (error) {
      // One failure, for example because a group was disbanded, must not keep the other pictures from being updated.
      console.debug('group picture', error)
    }
  }
}
