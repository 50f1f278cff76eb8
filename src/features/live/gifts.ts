import type { DiamondPurchase } from '@/api/diamonds'
import type { GiftAccount, ImGift } from '@/wire/live'
import { shallowReactive, watch } from 'vue'
import { isNoResponseError, NO_CONNECTION } from '@/api/client'
import { userRecharge } from '@/api/diamonds'
import { giftList, userGradeIntegral } from '@/api/live'
import { forgetAttempts } from '@/api/writes/pendingWrites'
import { hint_text } from '@/frame/overlays'
import { sessionState } from '@/session/sessionState'

/** The available gifts and the user's diamond account, both loaded with the first live room */
export const gifts = shallowReactive<{ list: readonly ImGift[], account?: GiftAccount }>({ list: [] })

/** Whether the balance in `gifts.account` may be wrong, because a response was lost or may have been an old one */
let isBalanceUncertain = false

/** Stores the user's diamond account, with balance and grade, as the server has returned it. */
function setGiftAccount(account: GiftAccount): void {
  gifts.account = account
  isBalanceUncertain = false
}

export async function buyDiamondsWithPoints(recharge: DiamondPurchase) {
  const bought = await userRecharge(recharge, gifts.account?.integralBalance)
  setGiftAccount({ grade: 0, expNum: 0, nextExpNum: 0, ...gifts.account, ...bought.data })
  // If this purchase was a retry, the server may have repeated its first response, with an outdated balance.
  isBalanceUncertain = true
  loadGiftsAndAccount(true)
  return bought
}

/**
 * Loads the gift list and the user's diamond account if they are missing, and the account also if its balance may be
 * wrong. Doesn't throw: after a failure, entering the next room tries again.
 */
export async function loadGiftsAndAccount(quiet = false): Promise<void> {
  const [list, account] = await Promise.allSettled([gifts.list.length ? undefined : giftList(quiet), gifts.account && !isBalanceUncertain ? undefined : userGradeIntegral(quiet)])
  if (list.status === 'fulfilled' && list.value)
    gifts.list = list.value.data
  if (account.status === 'fulfilled' && account.value)
    setGiftAccount(account.value.data)
}

/** Diamonds spent on gifts since the app was started, as far as confirmed */
let totalSpent = 0
/**
 * Counters of gift requests and of the latest response applied: responses may arrive out of order, and an older one
 * must not overwrite the balance.
 */
let [requestCount, appliedRequest] = [0, 0]

/**
 * Sends a gift with `sendGift` and updates the balance. When no response comes, checks the balance to find out whether
 * the gift was paid, so that the user needn't risk paying twice.
 */
export async function sendGiftAndUpdateBalance(price: number, sendGift: () => Promise<GiftAccount>): Promise<void> {
  const requestId = ++requestCount
  const [before, paidBefore, wasDoubtful] = [gifts.account?.integralBalance, totalSpent, isBalanceUncertain]
  const account = await sendGift().catch(async (error) => {
    if (!isNoResponseError(error))
      throw error
    isBalanceUncertain = true
    const { data } = await userGradeIntegral()
    // Without a reliable balance from before, nobody can tell: sending the gift again then counts as a retry.
    if (before !== undefined && !wasDoubtful) {
      forgetAttempts('gift')
      const others = totalSpent - paidBefore
      if (data.integralBalance <= before - others - price)
        return data
    }
    setGiftAccount(data)
    hint_text(NO_CONNECTION)
    throw error
  })
  totalSpent += price
  // The user has seen the new balance: buying diamonds from now on is a new purchase, not a retry.
  forgetAttempts('diamonds')
  if (requestId < appliedRequest)
    return
  appliedRequest = requestId
  setGiftAccount(account)
  if (wasDoubtful) {
    // If this gift was a retry, the server may have repeated its first response: loads the balance again.
    isBalanceUncertain = true
    loadGiftsAndAccount(true)
  }
}

watch(() => sessionState.phase, phase => phase === 'out' && (gifts.account = undefined))
