import type { Recipient } from '@/data/messages/recipients'
import type { MomentVisibility } from '@/wire/moment'
import { ALL_FRIENDS, ONLY_ME, SOME, SOME_NOT } from '@/wire/moment'

/** What the page that asks who can see a moment hands back, and is handed */
export interface VisibilityChoice {
  visibleType: MomentVisibility
  /** The friends of a partial choice */
  list: Recipient[]
}

export interface VisibilityOption {
  name: string
  value: MomentVisibility
  /** Whom that means */
  hint: string
}

export const OPTIONS: VisibilityOption[] = [
  { name: '公开', value: ALL_FRIENDS, hint: '所有朋友可见' },
  { name: '私密', value: ONLY_ME, hint: '仅自己可见' },
  { name: '部分可见', value: SOME, hint: '选中的朋友可见' },
  { name: '部分不可见', value: SOME_NOT, hint: '选中的朋友不可见' },
]
