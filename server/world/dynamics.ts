import type { Stored } from './collection'
import type { DynamicPost, NewDynamic } from '@/wire/dynamics'
import { POST_RULE } from '@/wire/account'
import { defineCollection } from './collection'
import { findFriend, hasBlockBetween, momentRulesOf } from './people'

/**
 * Values of `visibleType`, the audience of a post: everybody, friends, only the author, chosen friends, or all friends
 * but those
 */
export const EVERYBODY = 0
export const FRIENDS = 1
const AUTHOR = 2
const CHOSEN = 3
export const NOT_CHOSEN = 4

export interface Dynamic extends Stored, Pick<NewDynamic, 'type'>, Pick<DynamicPost, 'uid' | 'text' | 'content' | 'state' | 'transpondNum'> {
  visibleType: number
  /** The friends who may see the post if `visibleType` is `CHOSEN`, or may not if it's `NOT_CHOSEN` */
  userList: number[]
  /** The city where the post was written, if the author has added it */
  cityName?: string
  /** Whether chats contain a card of the post, which shows its pictures or video even after the post was deleted */
  isForwarded?: true
  createTime: number
}

/** A user has liked a post, or saved it. */
export interface DynamicMark extends Stored {
  uid: number
  dynamicId: number
}

export const dynamics = defineCollection<Dynamic>('dynamics')
export const dynamicsOf = dynamics.index(dynamic => dynamic.uid)

function defineMarks(name: string) {
  const all = defineCollection<DynamicMark>(name)
  const marksByUserAndPost = all.index(({ uid, dynamicId }) => `${uid} ${dynamicId}`)
  return {
    all,
    on: all.index(mark => mark.dynamicId),
    by: all.index(mark => mark.uid),
    find: (uid: number, dynamicId: number) => marksByUserAndPost(`${uid} ${dynamicId}`).at(0),
  }
}

export const dynamicLikes = defineMarks('dynamicLikes')
export const dynamicCollects = defineMarks('dynamicCollects')

export const REVIEWED = 1

/**
 * Whether `viewer` may see posts of `uid` at all. Not if either has blocked the other, `uid` hides posts from `viewer`,
 * or `viewer` doesn't want to see them.
 */
export function maySeeAnyDynamicsOf(uid: number, viewer: number): boolean {
  const isHidden = hasBlockBetween(uid, viewer)
    || momentRulesOf(uid).some(({ targetId, type }) => targetId === viewer && type === POST_RULE.blacked)
    || momentRulesOf(viewer).some(({ targetId, type }) => targetId === uid && type === POST_RULE.ignored)
  return uid === viewer || !isHidden
}

/** Whether a user may see a post. Check this wherever the server sends one. */
export function maySeeDynamic({ uid, visibleType, userList, state }: Readonly<Dynamic>, viewer: number): boolean {
  if (uid === viewer)
    return true
  if (state !== REVIEWED || visibleType === AUTHOR || !maySeeAnyDynamicsOf(uid, viewer))
    return false
  if (visibleType === EVERYBODY)
    return true
  if (!findFriend(uid, viewer))
    return false
  return visibleType === FRIENDS || userList.includes(viewer) === (visibleType === CHOSEN)
}
