/*
 * Draws the picture for a bucket and file name from the first of three sources that has one: a
 * drawing that the name describes, a seeded scene, or a drawing made from the record whose id is
 * the name. The first two need only the bucket and the name, while the last reads the world's
 * records. The result goes through `rasterise` together with the asker's address; undefined means
 * that there is no picture.
 */
import type { Sitter } from './portraits'
import type { Picture } from './raster'
import type { SceneName } from './scenes'
import { findFile } from '../files/store'
import { emoticonItems, emoticonItemsOf } from '../world/emoticons'
import { followedPlaces } from '../world/followedPlaces'
import { robots, shownMembers } from '../world/groups'
import { officials } from '../world/officials'
import { users } from '../world/people'
import { drawCode } from './codes'
import { drawEmoticon, FIGURES } from './emoticons'
import { drawGoods } from './goods/goods'
import { drawLogo } from './logos'
import { drawMerchant } from './merchants'
import { drawFigure, drawGroup, drawPortrait } from './portraits'
import { rasterise } from './raster'
import { drawScene, SCENES } from './scenes'
import { thumbnailOf } from './thumbnails'

/**
 * An item's `drawing` is a pair of indexes: a figure in `FIGURES`, then one of its moods. An
 * unknown item gives undefined.
 */
function emoticonOf(item: number): string | undefined {
  const drawing = emoticonItems.get(item)?.drawing
  return drawing && drawEmoticon(FIGURES[drawing[0]], drawing[1])
}

/**
 * Without a portrait number the uid becomes the seed, so such members of a group still get
 * different seeds.
 */
async function sitter(uid: number, address: string): Promise<Sitter> {
  const sent = findFile('user-icon', String(uid))
  return { seed: users.get(uid)?.portrait ?? uid, gender: users.get(uid)?.gender ?? 1, sent: sent && await thumbnailOf(sent, address) }
}

/** What stands where nobody has sent a picture, by the bucket and the id in it */
const drawings: Record<string, (id: number, address: string) => string | undefined | Promise<string>> = {
  'user-icon': (id) => {
    const user = users.get(id)
    // Unlike in `sitter`, the uid is no substitute for a portrait here: a user without one gets
    // the same figure as an unknown user.
    return user?.portrait ? drawPortrait(user.portrait, user.gender ?? 1) : drawFigure()
  },
  'group-icon': async (id, address) => drawGroup(await Promise.all(shownMembers(id).map(({ uid }) => sitter(uid, address)))),
  'micro-server-icon': (id) => {
    const official = officials.get(id)
    // An unknown id gives no picture here, whereas 'robot-logo' falls back to the 'robot' sign.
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
  // The pattern accepts any lowercase word, so it is looked up in `SCENES`: an unknown scene gives
  // undefined, even with a valid seed.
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

/** The picture that stands where nobody has sent one. `address`: who asks for it. */
export async function drawn(bucket: string, name: string, address: string): Promise<Picture | undefined> {
  // `hasOwn` keeps a bucket named like an inherited property, such as "constructor", from finding
  // something on the prototype. For other buckets `draw` stays undefined.
  const [draw, width] = (Object.hasOwn(shown, bucket) && shown[bucket]) || []
  const thing = draw?.(name)
  if (thing)
    return rasterise(thing, address, { width, isStored: true })
  // Scene names work in every bucket. In 'moment-wallpaper' another name, such as "7", becomes the
  // seed of a hills scene.
  const scene = sceneOf(name) ?? (bucket === 'moment-wallpaper' ? ['hills', Number(name)] as const : undefined)
  if (scene)
    return rasterise(drawScene(...scene), address, { width: SCENE_WIDTH, isStored: true })
  const drawing = Object.hasOwn(drawings, bucket) ? await drawings[bucket](Number(name), address) : undefined
  // `isStored` isn't passed here: these drawings depend on records, so the same name can give
  // another picture later.
  return drawing === undefined ? undefined : rasterise(drawing, address)
}
