import type { Recharge } from '@/api/diamonds'
import type { GiftAccount, ImGift } from '@/wire/live'
import { shallowReactive, watch } from 'vue'
import { isUnanswered, NO_CONNECTION } from '@/api/client'
import { userRecharge } from '@/api/diamonds'
import { giftList, userGradeIntegral } from '@/api/live'
import { clearPending } from '@/api/writes/pendingWrites'
import { hint_text } from '@/frame/overlays'
import { state } from '@/session/state'

/** The gifts that there are, and the user's own account of them; both are loaded with the first room. */
export const gifts = shallowReactive<{ list: readonly ImGift[], account?: GiftAccount }>({ list: [] })

/** A gift got no answer: nobody knows what the account holds. */
let isDoubtful = false

/** What the server has answered to a gift or a top-up */
function setGiftAccount(account: GiftAccount): void {
  gifts.account = account
  isDoubtful = false
}

/** Turns points into diamonds. */
export async function buyDiamonds(recharge: Recharge) {
  const bought = await userRecharge(recharge, gifts.account?.integralBalance)
  setGiftAccount({ grade: 0, expNum: 0, nextExpNum: 0, ...gifts.account, ...bought.data })
  // The answer may be that of an earlier try, and the balance another one by now.
  isDoubtful = true
  loadGifts(true)
  return bought
}

/** What is missing is asked for, after a failure by the next room. */
export async function loadGifts(quiet = false): Promise<void> {
  const [list, account] = await Promise.allSettled([gifts.list.length ? undefined : giftList(quiet), gifts.account && !isDoubtful ? undefined : userGradeIntegral(quiet)])
  if (list.status === 'fulfilled' && list.value)
    gifts.list = list.value.data
  if (account.status === 'fulfilled' && account.value)
    setGiftAccount(account.value.data)
}

/** What gifts have cost since the app was started, as far as it knows */
let paid = 0
/** Answers to gifts may overtake each other; the balance is that of the last gift. */
let [asked, answered] = [0, 0]

/** Gives something for diamonds. When no answer comes, the account tells whether it was given: nobody has to try that out with a second gift. */
export async function payDiamonds(price: number, give: () => Promise<GiftAccount>): Promise<void> {
  const turn = ++asked
  const [before, paidBefore, wasDoubtful] = [gifts.account?.integralBalance ?? 0, paid, isDoubtful]
  const account = await give().catch(async (error) => {
    if (!isUnanswered(error))
      throw error
    isDoubtful = true
    const { data } = await userGradeIntegral()
    clearPending('gift')
    const others = paid - paidBefore
    if (data.integralBalance <= before - others - price)
      return data
    setGiftAccount(data)
    hint_text(NO_CONNECTION)
    throw error
  })
  paid += price
  // Who sees what is left after a gift and buys more wants more.
  clearPending('diamonds')
  if (turn < answered)
    return
  answered = turn
  setGiftAccount(account)
  if (wasDoubtful) {
    // It may be the answer to the earlier try.
    isDoubtful = true
    loadGifts(true)
  }
}

watch(() => state.phase, phase => phase === 'out' && (gifts.account = undefined))
