/*
 * Reads and writes moments and their comments through `ajax`, and recognises writes that an
 * earlier attempt has already completed. Creating a moment or comment passes a `mark` and a
 * `findExisting` that searches the user's own records; deleting passes an `isDone` that fetches
 * the record again. Comment attempts share a key built from the moment's id, which sending,
 * reading and deleting must form alike.
 */
import type { Id } from '@/common/ids'
import type { CreatedCommentReply, MomentPage, MomentPost, NewMoment, NewMomentComment } from '@/wire/moment'
import { sameId } from '@/common/ids'
import { id, list } from '@/common/schema'
import { useUser } from '@/store/user'
import { momentComment, momentPost } from '@/wire/moment'
import { ajax, checkRecordMissing } from './client'
import { findCreatedRecordIn, forgetAttempts, forgetAttemptsAfterDeletion } from './writes/pendingWrites'

const fetchMoments = (url: string) => ajax({ reads: list(momentPost), url, needToken: true, quiet: true }) as Promise<MomentPage>

export const getFzList = (page: number) => fetchMoments(`/moment/timeline/${page}`)
export const getselfFz = (page: number) => fetchMoments(`/moment/list/me/${page}`)
export const getOtherFz = (uid: Id, page: number) => fetchMoments(`/moment/list/other/${uid}/${page}`)

/**
 * For moment 7 this gives "comment on moment 7"; `sendFzCom` appends the parent id, so its `what`
 * begins with this key.
 */
const pendingKeyOf = (momentId: Id) => `comment on moment ${momentId}`
const isOwn = ({ uid }: { uid: number }) => sameId(uid, useUser().user?.id)
/**
 * Gives an empty list if the moment or its `commentList` is missing. `content` is repeated as
 * `text` for `findCreatedRecordIn`.
 */
const ownCommentsOf = ({ commentList = [] }: Partial<MomentPost> = {}) => commentList.filter(isOwn).map(one => ({ ...one, text: one.content }))

/**
 * Reading also has a side effect: attempts whose comment appears among the user's own in the
 * fetched moment are passed over to be forgotten.
 */
export async function getFzD(momentId: Id) {
  const moment = await ajax({ reads: momentPost, url: `/moment/${momentId}`, needToken: true, quiet: true, mayBeEmpty: true })
  forgetAttempts(pendingKeyOf(momentId), write => !!findCreatedRecordIn(ownCommentsOf(moment.data), write))
  return moment
}
export const getFzCom = (commentId: Id) => ajax({ reads: momentComment, url: `/comment/${commentId}`, needToken: true, quiet: true, mayBeEmpty: true })

export const postPubFz = (moment: NewMoment) => ajax({ url: '/moment', method: 'POST', data: moment, isJson: true, needToken: true, makes: {
  what: 'moment',
  mark: moment.text,
  // Searches only page 0 of the user's own moments.
  findExisting: async earlier => findCreatedRecordIn((await getselfFz(0)).data, earlier),
} })
export const delPubFz = (momentId: Id) => forgetAttemptsAfterDeletion('moment', ajax({ url: `/moment/${momentId}`, method: 'DELETE', needToken: true, isDone: () => checkRecordMissing(getFzD(momentId)) }))

export const sendFzCom = (comment: NewMomentComment) =>
  ajax({ reads: id, url: '/comment', method: 'POST', data: comment, isJson: true, needToken: true, makes: {
    what: `${pendingKeyOf(comment.momentId)} ${comment.parentId}`,
    mark: comment.content,
    async findExisting(earlier) {
      const existingComment = findCreatedRecordIn(ownCommentsOf((await getFzD(comment.momentId)).data), earlier)
      // Takes the shape of a reply, so the caller gets the existing comment's id and time.
      return existingComment && { data: existingComment.id, timestamp: existingComment.createTime }
    },
  } }) as Promise<CreatedCommentReply>
/** Deletes a comment, reply or like of a moment. */
export const delFzCom = (commentId: Id, momentId: Id) => forgetAttemptsAfterDeletion(pendingKeyOf(momentId), ajax({ url: `/comment/${commentId}`, method: 'DELETE', needToken: true, isDone: () => checkRecordMissing(getFzCom(commentId)) }))
export const praiseFzCom = (momentId: Id) =>
  ajax({ reads: id, url: `/comment/praise/${momentId}`, method: 'POST', data: { momentId }, needToken: true }) as Promise<CreatedCommentReply>
