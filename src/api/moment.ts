import type { Id } from '@/common/ids'
import { ajax } from './client'

export interface MomentComment {
  id: number
  uid: number
  momentId: number
  content: string
  type: number
  parentId: number
  createTime: number
  deleted?: boolean
}

export interface MomentPost {
  id: number
  uid: number
  content: string
  text: string
  metadata: string
  type: number
  createTime: number
  commentList?: MomentComment[]
}

export const getFzD = (id: Id) => ajax<MomentPost>({ url: `/moment/${id}`, needToken: true, quiet: true, mayBeEmpty: true })
export const getFzCom = (id: Id) => ajax<MomentComment>({ url: `/comment/${id}`, needToken: true, quiet: true, mayBeEmpty: true })
