import type { GiftAccount, ImGift } from '@/wire/live'
import { shallowReactive } from 'vue'

/** The gifts that there are, and the user's own account of them; both are loaded with the first room. */
export const gifts = shallowReactive<{ list: readonly ImGift[], account?: GiftAccount }>({ list: [] })

/** What the server has answered to a gift or a top-up */
export function setGiftAccount(account: GiftAccount): void {
  gifts.account = account
}
