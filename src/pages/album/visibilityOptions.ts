import type { Recipient } from '@/data/messages/recipients'
import type { MomentVisibility } from '@/wire/moment'
import { HIDDEN_FROM_CHOSEN, VISIBLE_TO_AUTHOR, VISIBLE_TO_CHOSEN, VISIBLE_TO_FRIENDS } from '@/wire/moment'

/** Who may see a moment. The moment's editor passes this to the visibility page, which returns the changed choice. */
export interface VisibilityChoice {
  visibleType: MomentVisibility
  /** The only friends who can see the moment, or the only ones who can't; empty for the other options */
  list: Recipient[]
}

export interface VisibilityOption {
  name: string
  value: MomentVisibility
  hint: string
}

export const VISIBILITY_OPTIONS: VisibilityOption[] = [
  { name: '公开', value: VISIBLE_TO_FRIENDS, hint: '所有朋友可见' },
  { name: '私密', value: VISIBLE_TO_AUTHOR, hint: '仅自己可见' },
  { name: '部分可见', value: VISIBLE_TO_CHOSEN, hint: '选中的朋友可见' },
  { name: '部分不可见', value: HIDDEN_FROM_CHOSEN, hint: '选中的朋友不可见' },
]
