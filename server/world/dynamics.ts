import type { Stored } from './collection'
import type { DynamicPost, NewDynamic } from '@/wire/dynamics'
import { defineCollection } from './collection'
import { findFriend, hasBlockBetween, momentRulesOf } from './people'

/** The audience of a post: everybody, friends, only the author, chosen friends, or all friends but those */
export const EVERYBODY = 0
export const FRIENDS = 1
const AUTHOR = 2
const CHOSEN = 3
export const NOT_CHOSEN = 4

export interface Dynamic extends Stored, Pick<NewDynamic, 'type'>, Pick<DynamicPost, 'uid' | 'text' | 'content' | 'state' | 'transpondNum'> {
  visibleType: number
  /** The friends whom `CHOSEN` or `NOT_CHOSEN` refers to */
  userList: number[]
  /** Where the post was written, if the author says so */
  cityName?: string
  createTime: number
}

/** Somebody's like of a post, or a post in somebody's collection */
export interface DynamicMark extends Stored {
  uid: number
  dynamicId: number
}

export const dynamics = defineCollection<Dynamic>('dynamics')
export const findDynamic = (id: number) => dynamics.get(id)
export const dynamicsOf = dynamics.index(dynamic => dynamic.uid)

function defineMarks(name: string) {
  const all = defineCollection<DynamicMark>(name)
  const pair = all.index(({ uid, dynamicId }) => `${uid} ${dynamicId}`)
  return {
    all,
    on: all.index(mark => mark.dynamicId),
    by: all.index(mark => mark.uid),
    find: (uid: number, dynamicId: number) => pair(`${uid} ${dynamicId}`).at(0),
  }
}

export const dynamicLikes = defineMarks('dynamicLikes')
export const dynamicCollects = defineMarks('dynamicCollects')

export const REVIEWED = 1

/** Whether `viewer` may see posts of `uid` at all: neither has blocked the other or hidden the posts. */
export function areDynamicsVisible(uid: number, viewer: number): boolean {
  const isShutOut = hasBlockBetween(uid, viewer)
    || momentRulesOf(uid).some(({ targetId, type }) => targetId === viewer && type === 0)
    || momentRulesOf(viewer).some(({ targetId, type }) => targetId === uid && type === 1)
  return uid === viewer || !isShutOut
}

/** Whether a user may see a post. Check this wherever the server sends one. */
export function maySeeDynamic({ uid, visibleType, userList, state }: Readonly<Dynamic>, viewer: number): boolean {
  if (uid === viewer)
    return true
  if (state !== REVIEWED || visibleType === AUTHOR || !areDynamicsVisible(uid, viewer))
    return false
  if (visibleType === EVERYBODY)
    return true
  if (!findFriend(uid, viewer))
    return false
  return visibleType === FRIENDS || userList.includes(viewer) === (visibleType === CHOSEN)
}
