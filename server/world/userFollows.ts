import type { Stored } from './collection'
import { defineCollection } from './collection'

/** `uid` follows `followUid`. */
export interface UserFollow extends Stored {
  uid: number
  followUid: number
  createtime?: number
}

export const userFollows = defineCollection<UserFollow>('relations')
export const followingOf = userFollows.index(relation => relation.uid)
export const fansOf = userFollows.index(relation => relation.followUid)
const followsByPair = userFollows.index(({ uid, followUid }) => `${uid} ${followUid}`)
export const findUserFollow = (uid: number, followUid: number) => followsByPair(`${uid} ${followUid}`).at(0)

export const mutualFollowerIdsOf = (uid: number) => followingOf(uid).filter(({ followUid }) => findUserFollow(followUid, uid))
