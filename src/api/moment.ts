import type { Id } from '@/common/ids'
import type { CreatedCommentReply, MomentPage, MomentPost, NewComment, NewMoment } from '@/wire/moment'
import { sameId } from '@/common/ids'
import { id, list } from '@/common/schema'
import { useUser } from '@/store/user'
import { momentComment, momentPost } from '@/wire/moment'
import { ajax, isRecordMissing } from './client'
import { clearPending, clearPendingAfter, findRecordCreatedBy } from './writes/pendingWrites'

const fetchMoments = (url: string) => ajax({ reads: list(momentPost), url, needToken: true, quiet: true }) as Promise<MomentPage>

export const getFzList = (page: number) => fetchMoments(`/moment/timeline/${page}`)
export const getselfFz = (page: number) => fetchMoments(`/moment/list/me/${page}`)
export const getOtherFz = (uid: Id, page: number) => fetchMoments(`/moment/list/other/${uid}/${page}`)

const pendingKeyOf = (moment: Id) => `comment on moment ${moment}`
const isOwn = ({ uid }: { uid: number }) => sameId(uid, useUser().user?.id)
const ownCommentsOf = ({ commentList = [] }: Partial<MomentPost> = {}) => commentList.filter(isOwn).map(one => ({ ...one, text: one.content }))

export async function getFzD(id: Id) {
  const moment = await ajax({ reads: momentPost, url: `/moment/${id}`, needToken: true, quiet: true, mayBeEmpty: true })
  clearPending(pendingKeyOf(id), write => !!findRecordCreatedBy(ownCommentsOf(moment.data), write))
  return moment
}
export const getFzCom = (id: Id) => ajax({ reads: momentComment, url: `/comment/${id}`, needToken: true, quiet: true, mayBeEmpty: true })

export const postPubFz = (moment: NewMoment) => ajax({ url: '/moment', method: 'POST', data: moment, isJson: true, needToken: true, makes: {
  what: 'moment',
  mark: moment.text,
  findExisting: async earlier => findRecordCreatedBy((await getselfFz(0)).data, earlier),
} })
export const delPubFz = (id: Id) => clearPendingAfter('moment', ajax({ url: `/moment/${id}`, method: 'DELETE', needToken: true, isDone: () => isRecordMissing(getFzD(id)) }))

export const sendFzCom = (comment: NewComment) =>
  ajax({ reads: id, url: '/comment', method: 'POST', data: comment, isJson: true, needToken: true, makes: {
    what: `${pendingKeyOf(comment.momentId)} ${comment.parentId}`,
    mark: comment.content,
    async findExisting(earlier) {
      const found = findRecordCreatedBy(ownCommentsOf((await getFzD(comment.momentId)).data), earlier)
      return found && { data: found.id, timestamp: found.createTime }
    },
  } }) as Promise<CreatedCommentReply>
/** Deletes a comment, reply or like of a moment. */
export const delFzCom = (id: Id, moment: Id) => clearPendingAfter(pendingKeyOf(moment), ajax({ url: `/comment/${id}`, method: 'DELETE', needToken: true, isDone: () => isRecordMissing(getFzCom(id)) }))
export const praiseFzCom = (momentId: Id) =>
  ajax({ reads: id, url: `/comment/praise/${momentId}`, method: 'POST', data: { momentId }, needToken: true }) as Promise<CreatedCommentReply>
