import type { Id } from '@/common/ids'
import { uploadFile } from '@/api/file'
import { getGroupInfo } from '@/api/group'
import { sameId } from '@/common/ids'
import { siteinfo } from '@/config/siteinfo'
import { getAvatar, getGroupAvatar, renewGroupAvatar } from '@/store/avatars'
import { getItem, setItem } from '@/store/cache'
import { useUser } from '@/store/user'

declare module '@/store/cache' {
  interface Stored {
    /** Group pictures that this device has drawn: out of whose faces, and what came of it */
    [drawn: `${Id}_DRAWN`]: Record<string, { members: Id[], print: string }>
  }
}

const placeOfDrawn = () => `${useUser().user!.id}_DRAWN` as const

const SIDE = 300
const MOST = 9

export interface Tile {
  x: number
  y: number
  /** All three as parts of the picture's side */
  size: number
}

/** Where the faces of a group stand: rows fill from below, and each is centred, so an incomplete one stands on top. */
function tilesFor(members: number): Tile[] {
  const count = Math.max(1, Math.min(members, MOST))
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

async function load(address: string): Promise<HTMLImageElement> {
  const picture = new Image()
  // What comes from another host may be drawn only with its leave.
  picture.crossOrigin = 'anonymous'
  picture.src = address
  await picture.decode()
  return picture
}

/** Keeps a group's picture where everybody finds it. */
export async function saveGroupPicture(groupId: Id, picture: Blob, quiet = false): Promise<void> {
  await uploadFile(siteinfo.groupIconBucket, picture, String(groupId), { quiet })
  renewGroupAvatar(groupId)
}

/** Draws a group's picture out of its members' faces, in the background. */
export async function drawGroupPicture(groupId: Id, members: Id[]): Promise<void> {
  const canvas = document.createElement('canvas')
  canvas.width = canvas.height = SIDE
  const pen = canvas.getContext('2d')!
  pen.fillStyle = '#e6eaed'
  pen.fillRect(0, 0, SIDE, SIDE)
  const faces = await Promise.all(members.slice(0, MOST).map(uid => load(getAvatar(uid)).catch(() => load('/static/login/user_icon_A.svg'))))
  tilesFor(faces.length).forEach(({ x, y, size }, place) => pen.drawImage(faces[place], x * SIDE, y * SIDE, size * SIDE, size * SIDE))
  const picture = await new Promise<Blob | null>(done => canvas.toBlob(done, 'image/png'))
  await saveGroupPicture(groupId, picture!, true)
  const place = placeOfDrawn()
  setItem(place, { ...getItem(place), [groupId]: { members: members.slice(0, MOST), print: await printOf(groupId) } })
}

/** Tells the picture that the server has of a group from every other. */
async function printOf(groupId: Id): Promise<string> {
  const reply = await fetch(getGroupAvatar(groupId), { cache: 'reload' })
  const hash = await crypto.subtle.digest('SHA-256', await reply.arrayBuffer())
  return btoa(String.fromCharCode(...new Uint8Array(hash)))
}

/** Today's members of a group that the user still leads */
async function membersIfLeading(groupId: Id): Promise<Id[] | undefined> {
  const { data: group } = await getGroupInfo(groupId, true)
  const leaders = [group?.uid, ...group?.manageList?.map(({ uid }) => uid) ?? []]
  return leaders.some(uid => sameId(uid, useUser().user?.id)) ? group?.memberPage?.content.map(({ uid }) => uid) : undefined
}

/** Somebody has a new face: groups that show it are drawn again, unless somebody has chosen another picture for them. */
export async function redrawGroupsWith(uid: Id): Promise<void> {
  const place = placeOfDrawn()
  const showing = Object.entries(getItem(place) ?? {}).filter(([, { members }]) => members.some(id => sameId(id, uid)))
  for (const [groupId, { print }] of showing) {
    try {
      const members = await membersIfLeading(groupId)
      if (members && await printOf(groupId) === print)
        await drawGroupPicture(groupId, members)
    }
    catch (error) {
      // A group that was disbanded doesn't keep the others from being drawn.
      console.debug('group picture', error)
    }
  }
}
