import type { Stored } from './collection'
import type { DynamicPost, NewDynamic } from '@/wire/dynamics'
import { collection } from './collection'
import { areApart, findFriend, momentRulesOf } from './people'

/** Who sees a post: anybody, friends, its author, the chosen friends, or all but those */
export const EVERYBODY = 0
export const FRIENDS = 1
const AUTHOR = 2
const CHOSEN = 3
export const NOT_CHOSEN = 4

export interface Dynamic extends Stored, Pick<NewDynamic, 'type'>, Pick<DynamicPost, 'uid' | 'text' | 'content' | 'state' | 'transpondNum'> {
  visibleType: number
  /** Those whom a partial choice names */
  userList: number[]
  /** Where it was written, when its author tells */
  cityName?: string
  createTime: number
}

/** A user likes a post, or keeps it. */
export interface DynamicMark extends Stored {
  uid: number
  dynamicId: number
}

export const dynamics = collection<Dynamic>('dynamics')
export const findDynamic = (id: number) => dynamics.get(id)
export const dynamicsOf = dynamics.index(dynamic => dynamic.uid)

function marks(name: string) {
  const all = collection<DynamicMark>(name)
  const pair = all.index(({ uid, dynamicId }) => `${uid} ${dynamicId}`)
  return {
    all,
    on: all.index(mark => mark.dynamicId),
    by: all.index(mark => mark.uid),
    find: (uid: number, dynamicId: number) => pair(`${uid} ${dynamicId}`).at(0),
  }
}

export const dynamicLikes = marks('dynamicLikes')
export const dynamicCollects = marks('dynamicCollects')

export const REVIEWED = 1

/** Whether `viewer` is shown any posts of `uid`: neither has shut the other out, nor asked not to see them. */
export function showsDynamics(uid: number, viewer: number): boolean {
  const isShutOut = areApart(uid, viewer)
    || momentRulesOf(uid).some(({ targetId, type }) => targetId === viewer && type === 0)
    || momentRulesOf(viewer).some(({ targetId, type }) => targetId === uid && type === 1)
  return uid === viewer || !isShutOut
}

/** Holds wherever a post leaves the server. */
export function maySeeDynamic({ uid, visibleType, userList, state }: Readonly<Dynamic>, viewer: number): boolean {
  if (uid === viewer)
    return true
  if (state !== REVIEWED || visibleType === AUTHOR || !showsDynamics(uid, viewer))
    return false
  if (visibleType === EVERYBODY)
    return true
  if (!findFriend(uid, viewer))
    return false
  return visibleType === FRIENDS || userList.includes(viewer) === (visibleType === CHOSEN)
}
