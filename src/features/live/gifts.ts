import type { GiftAccount, ImGift } from '@/wire/live'
import { shallowReactive, watch } from 'vue'
import { giftList, userGradeIntegral } from '@/api/live'
import { state } from '@/session/state'

/** The gifts that there are, and the user's own account of them; both are loaded with the first room. */
export const gifts = shallowReactive<{ list: readonly ImGift[], account?: GiftAccount }>({ list: [] })

/** What the server has answered to a gift or a top-up */
export function setGiftAccount(account: GiftAccount): void {
  gifts.account = account
}

/** What is missing is asked for, after a failure by the next room. */
export async function loadGifts(): Promise<void> {
  const [list, account] = await Promise.allSettled([gifts.list.length ? undefined : giftList(), gifts.account ? undefined : userGradeIntegral()])
  if (list.status === 'fulfilled' && list.value)
    gifts.list = list.value.data
  if (account.status === 'fulfilled' && account.value)
    gifts.account = account.value.data
}

watch(() => state.phase, phase => phase === 'out' && (gifts.account = undefined))
