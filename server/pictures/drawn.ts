import type { Picture } from './raster'
import type { SceneName } from './scenes'
import { pictureInside } from '../files/store'
import { emoticonItems, emoticonItemsOf } from '../world/emoticons'
import { followedPlaces } from '../world/followedPlaces'
import { membersOf, robots } from '../world/groups'
import { officials } from '../world/officials'
import { users } from '../world/people'
import { drawCode } from './codes'
import { drawEmoticon, FIGURES } from './emoticons'
import { drawGoods } from './goods/goods'
import { drawLogo } from './logos'
import { drawMerchant } from './merchants'
import { drawFigure, drawGroup, drawPortrait } from './portraits'
import { rasterise, rasteriseAside } from './raster'
import { drawScene, SCENES } from './scenes'

function emoticonOf(item: number): string | undefined {
  const drawing = emoticonItems.get(item)?.drawing
  return drawing && drawEmoticon(FIGURES[drawing[0]], drawing[1])
}

const sitter = (uid: number) => ({ seed: users.get(uid)?.portrait ?? uid, gender: users.get(uid)?.gender ?? 1, sent: pictureInside('user-icon', String(uid)) })

/** What stands where nobody has sent a picture, by the bucket and the id in it */
const drawings: Record<string, (id: number) => string | undefined> = {
  'user-icon': (id) => {
    const user = users.get(id)
    return user?.portrait ? drawPortrait(user.portrait, user.gender ?? 1) : drawFigure()
  },
  'group-icon': id => drawGroup(membersOf(id).slice(0, 9).map(({ uid }) => sitter(uid))),
  'micro-server-icon': (id) => {
    const official = officials.get(id)
    return official && drawLogo(official.sign ?? 'talk', id)
  },
  'robot-logo': id => drawLogo(robots.get(id)?.sign ?? 'robot', id),
  'follow-us-icon': (id) => {
    const place = followedPlaces.get(id)
    return place && drawLogo(place.sign, id)
  },
  'follow-us-code': (id) => {
    const place = followedPlaces.get(id)
    return place && drawCode(place.address)
  },
  'emoticon-item': emoticonOf,
  'emoticon-logo': id => emoticonOf(emoticonItemsOf(id).at(0)?.id ?? 0),
}

/** A picture of the first world: `drawnPicture('sea', 3)` names a file that every bucket has. */
export const drawnPicture = (scene: SceneName, seed: number) => `drawn-${scene}-${seed}.png`

function sceneOf(name: string): [SceneName, number] | undefined {
  const [, scene, seed] = /^drawn-([a-z]+)-(\d{1,6})\.png$/.exec(name) ?? []
  const known = SCENES.find(one => one === scene)
  return known && [known, Number(seed)]
}

export const isDrawn = (name: string) => !!sceneOf(name)

const SCENE_WIDTH = 960

/** What pages show many of at once, and how wide */
const shown: Record<string, [draw: (name: string) => string | undefined, width: number] | undefined> = {
  goods: [drawGoods, 520],
  merchants: [drawMerchant, 720],
}

export function drawn(bucket: string, name: string): Picture | Promise<Picture> | undefined {
  const [draw, width] = (Object.hasOwn(shown, bucket) && shown[bucket]) || []
  const thing = draw?.(name)
  if (thing)
    return rasteriseAside(thing, width)
  const scene = sceneOf(name) ?? (bucket === 'moment-wallpaper' ? ['hills', Number(name)] as const : undefined)
  if (scene)
    return rasteriseAside(drawScene(...scene), SCENE_WIDTH)
  const drawing = Object.hasOwn(drawings, bucket) ? drawings[bucket](Number(name)) : undefined
  return drawing === undefined ? undefined : rasterise(drawing)
}
