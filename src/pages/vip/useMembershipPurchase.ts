/*
 * Pays a bill and opens the page that fits the outcome. A payment confirmed later arrives as an
 * event and is matched with the latest bill by `what`.
 */
import type { Bill } from '@/features/payment/pay'
import { pay } from '@/features/payment/pay'
import { onAppEvent } from '@/frame/appEvents'
import { jump_url } from '@/frame/navigation'
import { usePage } from '@/frame/page'
import { get_userInfo, get_vip_user } from '@/session/records'

/**
 * Catches errors itself, so `showSuccess` goes on to the result page even if the membership can't
 * be read.
 */
const refreshMembership = () => Promise.all([get_vip_user(), get_userInfo()]).catch(error => console.debug('membership', error))

/**
 * Buys a membership and displays the result, also if the payment is confirmed later. `onPriceChanged` has to reload the
 * plans.
 */
export function useMembershipPurchase(onPriceChanged: () => unknown) {
  const page = usePage()
  let pendingPurchase: string | undefined

  async function showSuccess() {
    await refreshMembership()
    if (await page.waitUntilOnTop())
      jump_url('/pages/vip/recharge_completed', { type: 'success' }, 'redirectTo')
  }
  onAppEvent('paymentSettled', ({ isPaid, what }) => isPaid && what && what === pendingPurchase ? showSuccess() : refreshMembership())

  return async (bill: Bill) => {
    // Set before `pay` starts, so that an event arriving while it is still running is recognised
    // as this purchase.
    pendingPurchase = bill.what
    const outcome = await pay(bill)
    if (outcome === 'changed')
      return onPriceChanged()
    if (outcome === 'paid')
      return showSuccess()
    if (outcome === 'failed' && await page.waitUntilOnTop())
      jump_url('/pages/vip/recharge_completed', { type: 'fail' })
  }
}
