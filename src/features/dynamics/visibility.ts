import type { Recipient } from '@/data/messages/recipients'
import { POST_VISIBILITY } from '@/wire/dynamics'

export interface PostVisibility {
  id: number
  title: string
  /** The same in other words, for the second line */
  name: string
  /** Shown in the row of friends while none are chosen */
  hint?: string
}

/** In the order of the menu */
export const POST_VISIBILITIES: readonly PostVisibility[] = [
  { id: POST_VISIBILITY.everybody, title: '公开', name: '所有人可见' },
  { id: POST_VISIBILITY.friends, title: '好友可见', name: '所有好友可见' },
  { id: POST_VISIBILITY.author, title: '私密', name: '仅自己可见' },
  { id: POST_VISIBILITY.chosen, title: '部分可见', name: '', hint: '选中的朋友可见' },
  { id: POST_VISIBILITY.notChosen, title: '部分不可见', name: '', hint: '选中的朋友不可见' },
]

export interface VisibilityChoice {
  visibility: PostVisibility
  friends: Recipient[]
}

export const VISIBLE_TO_ALL: VisibilityChoice = { visibility: POST_VISIBILITIES[0], friends: [] }
