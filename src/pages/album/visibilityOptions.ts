import type { Recipient } from '@/data/messages/recipients'
import type { MomentVisibility } from '@/wire/moment'
import { HIDDEN_FROM_CHOSEN, VISIBLE_TO_AUTHOR, VISIBLE_TO_CHOSEN, VISIBLE_TO_FRIENDS } from '@/wire/moment'

/** What the visibility page of a moment receives and returns */
export interface VisibilityChoice {
  visibleType: MomentVisibility
  /** The selected friends, if only some can or can't see the moment */
  list: Recipient[]
}

export interface VisibilityOption {
  name: string
  value: MomentVisibility
  /** Explains the option */
  hint: string
}

export const VISIBILITY_OPTIONS: VisibilityOption[] = [
  { name: '公开', value: VISIBLE_TO_FRIENDS, hint: '所有朋友可见' },
  { name: '私密', value: VISIBLE_TO_AUTHOR, hint: '仅自己可见' },
  { name: '部分可见', value: VISIBLE_TO_CHOSEN, hint: '选中的朋友可见' },
  { name: '部分不可见', value: HIDDEN_FROM_CHOSEN, hint: '选中的朋友不可见' },
]
