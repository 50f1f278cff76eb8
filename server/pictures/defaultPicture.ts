import type { GroupTile } from './portraits'
import type { Picture } from './raster'
import type { SceneName } from './scenes'
import { findFile } from '../files/store'
import { emoticonItems, emoticonItemsOf } from '../world/emoticons'
import { membersInGroupPicture, robots } from '../world/groups'
import { officials } from '../world/officials'
import { users } from '../world/people'
import { socialAccounts } from '../world/socialAccounts'
import { drawQrCode } from './codes'
import { drawEmoticon, EMOTICON_CHARACTERS } from './emoticons'
import { drawGoodsPicture } from './goods/goods'
import { drawAccountOrRobotLogo } from './logos'
import { drawMerchantPicture } from './merchants'
import { drawDefaultAvatar, drawGroupAvatar, drawPortrait } from './portraits'
import { renderCachedPng } from './raster'
import { drawScene, SCENES } from './scenes'
import { getThumbnailDataUrl } from './thumbnails'

function drawEmoticonItem(item: number): string | undefined {
  const drawing = emoticonItems.get(item)?.drawing
  return drawing && drawEmoticon(EMOTICON_CHARACTERS[drawing[0]], drawing[1])
}

async function toGroupTile(uid: number, clientIp: string): Promise<GroupTile> {
  const uploadedFile = findFile('user-icon', String(uid))
  return { seed: users.get(uid)?.portrait ?? uid, gender: users.get(uid)?.gender ?? 1, uploadedAvatar: uploadedFile && await getThumbnailDataUrl(uploadedFile, clientIp) }
}

/** By folder: draws the default picture of the user, group or other record whose id is the file name. */
const drawingsById: Record<string, (id: number, clientIp: string) => string | undefined | Promise<string>> = {
  'user-icon': (id) => {
    const user = users.get(id)
    return user?.portrait ? drawPortrait(user.portrait, user.gender ?? 1) : drawDefaultAvatar()
  },
  'group-icon': async (id, clientIp) => drawGroupAvatar(await Promise.all(membersInGroupPicture(id).map(({ uid }) => toGroupTile(uid, clientIp)))),
  'micro-server-icon': (id) => {
    const official = officials.get(id)
    return official && drawAccountOrRobotLogo(official.sign ?? 'talk', id)
  },
  'robot-logo': id => drawAccountOrRobotLogo(robots.get(id)?.sign ?? 'robot', id),
  'follow-us-icon': (id) => {
    const place = socialAccounts.get(id)
    return place && drawAccountOrRobotLogo(place.sign, id)
  },
  'follow-us-code': (id) => {
    const place = socialAccounts.get(id)
    return place && drawQrCode(place.address)
  },
  'emoticon-item': drawEmoticonItem,
  'emoticon-logo': id => drawEmoticonItem(emoticonItemsOf(id).at(0)?.id ?? 0),
}

/** Returns the file name of a drawn scene, such as "drawn-sea-3.png". The server offers this file in every folder. */
export const createScenePictureName = (scene: SceneName, seed: number) => `drawn-${scene}-${seed}.png`

function parseScene(name: string): [SceneName, number] | undefined {
  const [, scene, seed] = /^drawn-([a-z]+)-(\d{1,6})\.png$/.exec(name) ?? []
  const sceneName = SCENES.find(one => one === scene)
  return sceneName && [sceneName, Number(seed)]
}

export const isScenePicture = (name: string) => !!parseScene(name)

const SCENE_WIDTH = 960

/** By folder: draws a picture that its file name describes. The width is in pixels. */
const drawingsByName: Record<string, [draw: (name: string) => string | undefined, width: number] | undefined> = {
  goods: [drawGoodsPicture, 520],
  merchants: [drawMerchantPicture, 720],
}

/**
 * Returns a drawn picture for a file that nobody has uploaded, or undefined if there is none. `clientIp`: clients take
 * turns, so that one with many requests doesn't delay the others.
 */
export async function drawPictureForFileName(bucket: string, name: string, clientIp: string): Promise<Picture | undefined> {
  const [draw, width] = (Object.hasOwn(drawingsByName, bucket) && drawingsByName[bucket]) || []
  const namedDrawing = draw?.(name)
  if (namedDrawing)
    return renderCachedPng(namedDrawing, clientIp, { width, isStored: true })
  const scene = parseScene(name) ?? (bucket === 'moment-wallpaper' ? ['hills', Number(name)] as const : undefined)
  if (scene)
    return renderCachedPng(drawScene(...scene), clientIp, { width: SCENE_WIDTH, isStored: true })
  const drawing = Object.hasOwn(drawingsById, bucket) ? await drawingsById[bucket](Number(name), clientIp) : undefined
  return drawing === undefined ? undefined : renderCachedPng(drawing, clientIp)
}
