import type { Id } from '@/common/ids'
import type { Favourite } from '@/wire/note'
import { list } from '@/common/read'
import { favourite } from '@/wire/note'
import { ajax } from './client'

export const collect = (message: Pick<Favourite, 'format' | 'content' | 'extra'>) =>
  ajax({ url: '/note/copy', method: 'POST', data: message, isJson: true, needToken: true })
export const delCollect = (id: Id) => ajax({ url: `/note/${id}`, method: 'DELETE', needToken: true, isGone: async () => true })
export const findCollects = () => ajax({ reads: list(favourite), url: '/note/list', needToken: true })
