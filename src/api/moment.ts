import type { Id } from '@/common/ids'
import type { Entered, MomentPage, MomentPost, NewComment, NewMoment } from '@/wire/moment'
import { sameId } from '@/common/ids'
import { id, list } from '@/common/read'
import { useUser } from '@/store/user'
import { momentComment, momentPost } from '@/wire/moment'
import { ajax, isMissing } from './client'
import { clearPending, clearPendingAfter, findPublished } from './writes/pendingWrites'

const listed = (url: string) => ajax({ reads: list(momentPost), url, needToken: true, quiet: true }) as Promise<MomentPage>

export const getFzList = (page: number) => listed(`/moment/timeline/${page}`)
export const getselfFz = (page: number) => listed(`/moment/list/me/${page}`)
export const getOtherFz = (uid: Id, page: number) => listed(`/moment/list/other/${uid}/${page}`)

const place = (moment: Id) => `comment on moment ${moment}`
const isOwn = ({ uid }: { uid: number }) => sameId(uid, useUser().user?.id)
const ownIn = ({ commentList = [] }: Partial<MomentPost> = {}) => commentList.filter(isOwn).map(one => ({ ...one, text: one.content }))

export async function getFzD(id: Id) {
  const moment = await ajax({ reads: momentPost, url: `/moment/${id}`, needToken: true, quiet: true, mayBeEmpty: true })
  clearPending(place(id), write => !!findPublished(ownIn(moment.data), write))
  return moment
}
export const getFzCom = (id: Id) => ajax({ reads: momentComment, url: `/comment/${id}`, needToken: true, quiet: true, mayBeEmpty: true })

export const postPubFz = (moment: NewMoment) => ajax({ url: '/moment', method: 'POST', data: moment, isJson: true, needToken: true, makes: {
  what: 'moment',
  mark: moment.text,
  findExisting: async earlier => findPublished((await getselfFz(0)).data, earlier),
} })
export const delPubFz = (id: Id) => clearPendingAfter('moment', ajax({ url: `/moment/${id}`, method: 'DELETE', needToken: true, isDone: () => isMissing(getFzD(id)) }))

export const sendFzCom = (comment: NewComment) =>
  ajax({ reads: id, url: '/comment', method: 'POST', data: comment, isJson: true, needToken: true, makes: {
    what: `${place(comment.momentId)} ${comment.parentId}`,
    mark: comment.content,
    async findExisting(earlier) {
      const found = findPublished(ownIn((await getFzD(comment.momentId)).data), earlier)
      return found && { data: found.id, timestamp: found.createTime }
    },
  } }) as Promise<Entered>
/** Takes a comment, a reply or a like of a moment back. */
export const delFzCom = (id: Id, moment: Id) => clearPendingAfter(place(moment), ajax({ url: `/comment/${id}`, method: 'DELETE', needToken: true, isDone: () => isMissing(getFzCom(id)) }))
export const praiseFzCom = (momentId: Id) =>
  ajax({ reads: id, url: `/comment/praise/${momentId}`, method: 'POST', data: { momentId }, needToken: true }) as Promise<Entered>
