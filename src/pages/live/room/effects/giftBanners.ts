import type { RoomEffects } from '@/features/live/room'
import { onScopeDispose, shallowReactive } from 'vue'

export interface GiftBanner extends Omit<RoomEffects['gift'], 'num'> {
  /** Unique, so that a new banner gets its own animation */
  key: number
  count: number
}

const BANNER_COUNT = 3
const BANNER_MS = 3050

/**
 * Manages three banners for gifts. Repeating a gift increases the count in its banner and keeps it visible. Other gifts
 * take the lowest free banner; without one, they only appear in the chat.
 */
export function useGiftBanners() {
  const banners = shallowReactive<(GiftBanner | undefined)[]>(Array.from({ length: BANNER_COUNT }))
  const timers: ReturnType<typeof setTimeout>[] = []
  let key = 0
  onScopeDispose(() => timers.forEach(clearTimeout))

  function add({ num, ...gift }: RoomEffects['gift']): void {
    const same = banners.findIndex(slot => slot?.userId === gift.userId && slot.giftId === gift.giftId)
    const index = same >= 0 ? same : banners.findLastIndex(slot => !slot)
    if (index < 0)
      return
    const before = banners[index]
    banners[index] = before ? { ...before, count: before.count + num } : { ...gift, key: ++key, count: num }
    clearTimeout(timers[index])
    timers[index] = setTimeout(() => banners[index] = undefined, BANNER_MS)
  }

  return { banners, add }
}
