/*
 * Stores one-way follows and looks them up from either side or by pair.
 */
import type { Stored } from './collection'
import { collection } from './collection'

/** `uid` follows `followUid`: what that one posts for everybody comes first. */
export interface Relation extends Stored {
  uid: number
  followUid: number
  createtime?: number
}

export const relations = collection<Relation>('relations')
export const followedBy = relations.index(relation => relation.uid)
export const fansOf = relations.index(relation => relation.followUid)
const pair = relations.index(({ uid, followUid }) => `${uid} ${followUid}`)
export const findRelation = (uid: number, followUid: number) => pair(`${uid} ${followUid}`).at(0)

/**
 * Returns the records of `uid`, not those of the others: if 1 follows 2 and 3, but only 2 follows
 * 1, that's just the record from 1 to 2.
 */
export const mutualOf = (uid: number) => followedBy(uid).filter(({ followUid }) => findRelation(followUid, uid))
