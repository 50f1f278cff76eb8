import type { Recipient } from '@/data/messages/recipients'
import { POST_VISIBILITY } from '@/wire/dynamics'

export interface PostVisibility {
  id: number
  title: string
  /** Explains who can see the post, in a second line below the option's title */
  name: string
  /** For an option that needs chosen friends: the text displayed while none are chosen */
  hint?: string
}

/** The options for who may see a post, in the order in which they're displayed */
export const POST_VISIBILITIES: readonly PostVisibility[] = [
  { id: POST_VISIBILITY.everybody, title: '公开', name: '所有人可见' },
  { id: POST_VISIBILITY.friends, title: '好友可见', name: '所有好友可见' },
  { id: POST_VISIBILITY.author, title: '私密', name: '仅自己可见' },
  { id: POST_VISIBILITY.chosen, title: '部分可见', name: '', hint: '选中的朋友可见' },
  { id: POST_VISIBILITY.notChosen, title: '部分不可见', name: '', hint: '选中的朋友不可见' },
]

export interface PostVisibilityChoice {
  visibility: PostVisibility
  friends: Recipient[]
}

export const VISIBLE_TO_ALL: PostVisibilityChoice = { visibility: POST_VISIBILITIES[0], friends: [] }
