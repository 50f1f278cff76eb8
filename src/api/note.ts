import type { Id } from '@/common/ids'
import { ajax } from './client'

/** A message that the user saved */
export interface Favourite {
  id: number
  format: number
  content: string
  /** JSON text with `subtitle`, the name of who wrote it */
  extra: string
  createTime: number
}

export const collect = (message: Pick<Favourite, 'format' | 'content' | 'extra'>) =>
  ajax({ url: '/note/copy', method: 'POST', data: message, isJson: true, needToken: true })
export const delCollect = (id: Id) => ajax({ url: `/note/${id}`, method: 'DELETE', needToken: true })
export const findCollects = () => ajax<Favourite[] | undefined>({ url: '/note/list', needToken: true })
