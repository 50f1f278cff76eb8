import type { Bill } from '@/features/payment/openPaymentPage'
import { openPaymentPage } from '@/features/payment/openPaymentPage'
import { onAppEvent } from '@/frame/appEvents'
import { jump_url } from '@/frame/navigation'
import { usePage } from '@/frame/page'
import { get_userInfo, get_vip_user } from '@/session/records'

const refreshMembership = () => Promise.all([get_vip_user(), get_userInfo()]).catch(error => console.debug('membership', error))

/**
 * Returns a function that pays for memberships and opens the page with the result, also if the payment is confirmed
 * later. If the price has changed, `onPriceChanged` is called, which has to reload the plans.
 */
export function useMembershipPayment(onPriceChanged: () => unknown) {
  const page = usePage()
  let pendingPurchase: string | undefined

  async function showSuccess() {
    await refreshMembership()
    if (await page.waitUntilOnTop())
      jump_url('/pages/vip/recharge_completed', { type: 'success' }, 'redirectTo')
  }
  onAppEvent('paymentSettled', ({ isPaid, what }) => isPaid && what && what === pendingPurchase ? showSuccess() : refreshMembership())

  return async (bill: Bill) => {
    pendingPurchase = bill.what
    const outcome = await openPaymentPage(bill)
    if (outcome === 'changed')
      return onPriceChanged()
    if (outcome === 'paid')
      return showSuccess()
    if (outcome === 'failed' && await page.waitUntilOnTop())
      jump_url('/pages/vip/recharge_completed', { type: 'fail' })
  }
}
