import type { Recipient } from '@/data/messages/recipients'
import { VISIBLE } from '@/wire/dynamics'

export interface Visibility {
  id: number
  title: string
  /** The same in other words, for the line below */
  name: string
  /** What the row of friends says while there are none */
  hint?: string
}

/** In the order in which they are offered */
export const VISIBILITIES: readonly Visibility[] = [
  { id: VISIBLE.everybody, title: '公开', name: '所有人可见' },
  { id: VISIBLE.friends, title: '好友可见', name: '所有好友可见' },
  { id: VISIBLE.author, title: '私密', name: '仅自己可见' },
  { id: VISIBLE.chosen, title: '部分可见', name: '', hint: '选中的朋友可见' },
  { id: VISIBLE.notChosen, title: '部分不可见', name: '', hint: '选中的朋友不可见' },
]

export interface VisibleChoice {
  visibility: Visibility
  friends: Recipient[]
}

export const PUBLIC: VisibleChoice = { visibility: VISIBILITIES[0], friends: [] }
