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

/** Returns the ids of the users whom `uid` follows and who follow back. */
export const mutualFollowerIdsOf = (uid: number): number[] => followingOf(uid).map(({ followUid }) => followUid).filter(followUid => findUserFollow(followUid, uid))
