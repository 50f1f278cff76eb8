import type { RoomMoments } from '@/features/live/room'
import { onScopeDispose, shallowReactive } from 'vue'

export interface GiftSlot extends Omit<RoomMoments['gift'], 'num'> {
  /** Its own, so that a new strip never ends with the one before it */
  key: number
  count: number
}

const SLOTS = 3
const SHOWN_MS = 3050

/**
 * Three strips for gifts, the first at the top. The same gift of the same person counts up in its strip, which stays as
 * long as more come; another takes the lowest free one. Without a free one the line in the chat has to do.
 */
export function useGiftSlots() {
  const slots = shallowReactive<(GiftSlot | undefined)[]>(Array.from({ length: SLOTS }))
  const timers: ReturnType<typeof setTimeout>[] = []
  let key = 0
  onScopeDispose(() => timers.forEach(clearTimeout))

  function add({ num, ...gift }: RoomMoments['gift']): void {
    const same = slots.findIndex(slot => slot?.userId === gift.userId && slot.giftId === gift.giftId)
    const place = same >= 0 ? same : slots.findLastIndex(slot => !slot)
    if (place < 0)
      return
    const before = slots[place]
    slots[place] = before ? { ...before, count: before.count + num } : { ...gift, key: ++key, count: num }
    clearTimeout(timers[place])
    timers[place] = setTimeout(() => slots[place] = undefined, SHOWN_MS)
  }

  return { slots, add }
}
