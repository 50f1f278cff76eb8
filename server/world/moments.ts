import type { Stored } from './collection'
import type { MomentComment, MomentPost } from '@/wire/moment'
import { ONLY_ME, SOME, SOME_NOT } from '@/wire/moment'
import { collection } from './collection'
import { areApart, findFriend, friendsOf, momentRulesOf } from './people'

export interface Moment extends Stored, Omit<MomentPost, 'commentList' | 'visibleType'> {
  visibleType: number
  /** The friends of a partial choice; nobody else learns of it. */
  visibleList: number[]
  /** How often others have opened it */
  views?: number
}

export interface MomentEntry extends Stored, Omit<MomentComment, 'deleted'> {
  deleted: boolean
}

export const moments = collection<Moment>('moments')
export const momentsOf = moments.index(moment => moment.uid)
export const entries = collection<MomentEntry>('momentEntries')
const entriesByMoment = entries.index(entry => entry.momentId)

/** 0: the other doesn't see mine; 1: I don't see the other's. */
const hasRule = (uid: number, targetId: number, type: 0 | 1) => momentRulesOf(uid).some(rule => rule.targetId === targetId && rule.type === type)

/** Holds wherever a moment, or what stands under it, leaves the server. */
export function maySee(moment: Readonly<Moment>, viewer: number): boolean {
  const { uid, visibleType, visibleList } = moment
  if (uid === viewer)
    return true
  const isFriend = findFriend(uid, viewer) && findFriend(viewer, uid) && !areApart(uid, viewer) && !hasRule(uid, viewer, 0)
  if (!isFriend || visibleType === ONLY_ME)
    return false
  return visibleType === SOME ? visibleList.includes(viewer) : visibleType !== SOME_NOT || !visibleList.includes(viewer)
}

export const viewersOf = (moment: Readonly<Moment>): number[] => friendsOf(moment.uid).map(({ fid }) => fid).filter(fid => maySee(moment, fid))

const newestFirst = (one: Readonly<Moment>, other: Readonly<Moment>) => other.createTime - one.createTime || other.id - one.id

/** The user's own and the friends' moments, but for those whose moments the user doesn't want to see */
export function timelineOf(viewer: number): Readonly<Moment>[] {
  const authors = friendsOf(viewer).map(({ fid }) => fid).filter(fid => !hasRule(viewer, fid, 1))
  return [viewer, ...authors].flatMap(momentsOf).filter(moment => maySee(moment, viewer)).sort(newestFirst)
}

export const albumOf = (uid: number, viewer: number): Readonly<Moment>[] =>
  momentsOf(uid).filter(moment => maySee(moment, viewer)).sort(newestFirst)

/** What stands under a moment, the oldest first, without the words of people who don't want to know each other */
export const entriesOf = (momentId: number, viewer: number): Readonly<MomentEntry>[] =>
  entriesByMoment(momentId).filter(({ uid }) => !areApart(uid, viewer)).sort((one, other) => one.id - other.id)

export const repliesTo = ({ momentId, id }: Readonly<MomentEntry>): Readonly<MomentEntry>[] =>
  entriesByMoment(momentId).filter(({ parentId }) => parentId === id)

export function removeMoment({ id }: Readonly<Moment>): void {
  entriesByMoment(id).forEach(entry => entries.remove(entry.id))
  moments.remove(id)
}
