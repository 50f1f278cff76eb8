import type { Id } from '@/common/ids'
import type { Entered, MomentPage, NewComment, NewMoment } from '@/wire/moment'
import { id, list } from '@/common/read'
import { momentComment, momentPost } from '@/wire/moment'
import { ajax, isMissing } from './client'

const listed = (url: string) => ajax({ reads: list(momentPost), url, needToken: true, quiet: true }) as Promise<MomentPage>

export const getFzList = (page: number) => listed(`/moment/timeline/${page}`)
export const getselfFz = (page: number) => listed(`/moment/list/me/${page}`)
export const getOtherFz = (uid: Id, page: number) => listed(`/moment/list/other/${uid}/${page}`)

export const getFzD = (id: Id) => ajax({ reads: momentPost, url: `/moment/${id}`, needToken: true, quiet: true, mayBeEmpty: true })
export const getFzCom = (id: Id) => ajax({ reads: momentComment, url: `/comment/${id}`, needToken: true, quiet: true, mayBeEmpty: true })

export const postPubFz = (moment: NewMoment) => ajax({ url: '/moment', method: 'POST', data: moment, isJson: true, needToken: true })
export const delPubFz = (id: Id) => ajax({ url: `/moment/${id}`, method: 'DELETE', needToken: true, isGone: () => isMissing(getFzD(id)) })

export const sendFzCom = (comment: NewComment) =>
  ajax({ reads: id, url: '/comment', method: 'POST', data: comment, isJson: true, needToken: true }) as Promise<Entered>
/** Takes a comment, a reply or a like back. */
export const delFzCom = (id: Id) => ajax({ url: `/comment/${id}`, method: 'DELETE', needToken: true, isGone: () => isMissing(getFzCom(id)) })
export const praiseFzCom = (momentId: Id) =>
  ajax({ reads: id, url: `/comment/praise/${momentId}`, method: 'POST', data: { momentId }, needToken: true }) as Promise<Entered>
