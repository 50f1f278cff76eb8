import type { Stored } from './collection'
import type { MomentComment, MomentPost } from '@/wire/moment'
import { POST_RULE } from '@/wire/account'
import { HIDDEN_FROM_CHOSEN, VISIBLE_TO_AUTHOR, VISIBLE_TO_CHOSEN } from '@/wire/moment'
import { defineCollection } from './collection'
import { findFriend, friendsOf, hasBlockBetween, momentRulesOf } from './people'

export interface Moment extends Stored, Omit<MomentPost, 'commentList' | 'visibleType'> {
  visibleType: number
  /** The friends who may see the moment, or may not, depending on `visibleType`. Only the author may see this list. */
  visibleList: number[]
  /** How often other users have opened the moment */
  views?: number
}

export interface MomentEntry extends Stored, Omit<MomentComment, 'deleted'> {
  deleted: boolean
}

export const moments = defineCollection<Moment>('moments')
export const momentsOf = moments.index(moment => moment.uid)
export const momentEntries = defineCollection<MomentEntry>('momentEntries')
const entriesByMoment = momentEntries.index(entry => entry.momentId)

const hasRule = (uid: number, targetId: number, rule: keyof typeof POST_RULE) => momentRulesOf(uid).some(one => one.targetId === targetId && one.type === POST_RULE[rule])

/** Whether a user may see a moment. Check this wherever the server sends a moment, its comments or likes. */
export function maySeeMoment(moment: Readonly<Moment>, viewer: number): boolean {
  const { uid, visibleType, visibleList } = moment
  if (uid === viewer)
    return true
  const isFriend = findFriend(uid, viewer) && findFriend(viewer, uid) && !hasBlockBetween(uid, viewer) && !hasRule(uid, viewer, 'blacked')
  if (!isFriend || visibleType === VISIBLE_TO_AUTHOR)
    return false
  return visibleType === VISIBLE_TO_CHOSEN ? visibleList.includes(viewer) : visibleType !== HIDDEN_FROM_CHOSEN || !visibleList.includes(viewer)
}

export const momentAudienceOf = (moment: Readonly<Moment>): number[] => friendsOf(moment.uid).map(({ fid }) => fid).filter(fid => maySeeMoment(moment, fid))

const newestFirst = (one: Readonly<Moment>, other: Readonly<Moment>) => other.createTime - one.createTime || other.id - one.id

/**
 * The moments in a user's timeline, latest first: own ones and those of friends, except friends whose moments the user
 * has hidden
 */
export function timelineOf(viewer: number): Readonly<Moment>[] {
  const authors = friendsOf(viewer).map(({ fid }) => fid).filter(fid => !hasRule(viewer, fid, 'ignored'))
  return [viewer, ...authors].flatMap(momentsOf).filter(moment => maySeeMoment(moment, viewer)).sort(newestFirst)
}

export const authorMomentsVisibleTo = (uid: number, viewer: number): Readonly<Moment>[] =>
  momentsOf(uid).filter(moment => maySeeMoment(moment, viewer)).sort(newestFirst)

/** A moment's comments and likes, oldest first, without those of users who have blocked the viewer or are blocked */
export const commentsAndLikesVisibleTo = (momentId: number, viewer: number): Readonly<MomentEntry>[] =>
  entriesByMoment(momentId).filter(({ uid }) => !hasBlockBetween(uid, viewer)).sort((one, other) => one.id - other.id)

export const repliesToMomentComment = ({ momentId, id }: Readonly<MomentEntry>): Readonly<MomentEntry>[] =>
  entriesByMoment(momentId).filter(({ parentId }) => parentId === id)

export function removeMoment({ id }: Readonly<Moment>): void {
  entriesByMoment(id).forEach(entry => momentEntries.remove(entry.id))
  moments.remove(id)
}
