import type { Id } from '@/common/ids'
import { uploadFile } from '@/api/file'
import { siteinfo } from '@/config/siteinfo'
import { getAvatar, renewGroupAvatar } from '@/store/avatars'

const SIDE = 300
const MOST = 9

export interface Tile {
  x: number
  y: number
  /** All three as parts of the picture's side */
  size: number
}

/** Where the faces of a group stand: rows fill from below, and each is centred, so an incomplete one stands on top. */
export function tilesFor(members: number): Tile[] {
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
export async function saveGroupPicture(groupId: Id, picture: Blob): Promise<void> {
  await uploadFile(siteinfo.groupIconBucket, picture, String(groupId))
  renewGroupAvatar(groupId)
}

/** Draws a new group's picture out of its members' faces, once. */
export async function drawGroupPicture(groupId: Id, members: Id[]): Promise<void> {
  const canvas = document.createElement('canvas')
  canvas.width = canvas.height = SIDE
  const pen = canvas.getContext('2d')!
  pen.fillStyle = '#e6eaed'
  pen.fillRect(0, 0, SIDE, SIDE)
  const faces = await Promise.all(members.slice(0, MOST).map(uid => load(getAvatar(uid)).catch(() => load('/static/login/user_icon_A.svg'))))
  tilesFor(faces.length).forEach(({ x, y, size }, place) => pen.drawImage(faces[place], x * SIDE, y * SIDE, size * SIDE, size * SIDE))
  const picture = await new Promise<Blob | null>(done => canvas.toBlob(done, 'image/png'))
  await saveGroupPicture(groupId, picture!)
}
