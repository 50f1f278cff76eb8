import type { GroupTile } from './portraits'
import type { Picture } from './raster'
import type { SceneName } from './scenes'
import { findFile } from '../files/store'
import { emoticonItems, emoticonItemsOf } from '../world/emoticons'
import { membersInPicture, robots } from '../world/groups'
import { officials } from '../world/officials'
import { users } from '../world/people'
import { socialAccounts } from '../world/socialAccounts'
import { drawQrCode } from './codes'
import { drawEmoticon, EMOTICON_CHARACTERS } from './emoticons'
import { drawGoods } from './goods/goods'
import { drawLogo } from './logos'
import { drawMerchant } from './merchants'
import { drawGroup, drawPortrait, drawSilhouette } from './portraits'
import { renderPng } from './raster'
import { drawScene, SCENES } from './scenes'
import { getThumbnail } from './thumbnails'

function drawEmoticonItem(item: number): string | undefined {
  const drawing = emoticonItems.get(item)?.drawing
  return drawing && drawEmoticon(EMOTICON_CHARACTERS[drawing[0]], drawing[1])
}

async function toGroupTile(uid: number, address: string): Promise<GroupTile> {
  const sent = findFile('user-icon', String(uid))
  return { seed: users.get(uid)?.portrait ?? uid, gender: users.get(uid)?.gender ?? 1, sent: sent && await getThumbnail(sent, address) }
}

/** Default pictures by folder; the argument is the id in the file name */
const drawingsById: Record<string, (id: number, address: string) => string | undefined | Promise<string>> = {
  'user-icon': (id) => {
    const user = users.get(id)
    return user?.portrait ? drawPortrait(user.portrait, user.gender ?? 1) : drawSilhouette()
  },
  'group-icon': async (id, address) => drawGroup(await Promise.all(membersInPicture(id).map(({ uid }) => toGroupTile(uid, address)))),
  'micro-server-icon': (id) => {
    const official = officials.get(id)
    return official && drawLogo(official.sign ?? 'talk', id)
  },
  'robot-logo': id => drawLogo(robots.get(id)?.sign ?? 'robot', id),
  'follow-us-icon': (id) => {
    const place = socialAccounts.get(id)
    return place && drawLogo(place.sign, id)
  },
  'follow-us-code': (id) => {
    const place = socialAccounts.get(id)
    return place && drawQrCode(place.address)
  },
  'emoticon-item': drawEmoticonItem,
  'emoticon-logo': id => drawEmoticonItem(emoticonItemsOf(id).at(0)?.id ?? 0),
}

/** The file name of a seeded picture, such as `scenePictureName('sea', 3)`. It exists in every folder. */
export const scenePictureName = (scene: SceneName, seed: number) => `drawn-${scene}-${seed}.png`

function parseScene(name: string): [SceneName, number] | undefined {
  const [, scene, seed] = /^drawn-([a-z]+)-(\d{1,6})\.png$/.exec(name) ?? []
  const sceneName = SCENES.find(one => one === scene)
  return sceneName && [sceneName, Number(seed)]
}

export const isScenePicture = (name: string) => !!parseScene(name)

const SCENE_WIDTH = 960

/** Pictures that pages display many of at once, with their width in pixels */
const drawingsByName: Record<string, [draw: (name: string) => string | undefined, width: number] | undefined> = {
  goods: [drawGoods, 520],
  merchants: [drawMerchant, 720],
}

/**
 * Returns a drawn picture for a file that nobody has uploaded, or undefined if there is none. `address`: the client's
 * IP address, for the queue.
 */
export async function drawDefaultPicture(bucket: string, name: string, address: string): Promise<Picture | undefined> {
  const [draw, width] = (Object.hasOwn(drawingsByName, bucket) && drawingsByName[bucket]) || []
  const thing = draw?.(name)
  if (thing)
    return renderPng(thing, address, { width, isStored: true })
  const scene = parseScene(name) ?? (bucket === 'moment-wallpaper' ? ['hills', Number(name)] as const : undefined)
  if (scene)
    return renderPng(drawScene(...scene), address, { width: SCENE_WIDTH, isStored: true })
  const drawing = Object.hasOwn(drawingsById, bucket) ? await drawingsById[bucket](Number(name), address) : undefined
  return drawing === undefined ? undefined : renderPng(drawing, address)
}
