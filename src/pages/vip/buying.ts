/*
 * Two paths lead to the success page: the outcome of `pay`, and a later `paymentSettled` event
 * whose `what` equals that of the latest bill.
 */
import type { Bill } from '@/features/payment/pay'
import { pay } from '@/features/payment/pay'
import { jump_url } from '@/frame/navigation'
import { onNews } from '@/frame/news'
import { usePage } from '@/frame/page'
import { get_userInfo, get_vip_user } from '@/session/records'

/**
 * A failed read is only logged, so the success page still opens after a payment.
 */
const readMembership = () => Promise.all([get_vip_user(), get_userInfo()]).catch(error => console.debug('membership', error))

/** Buys a membership and shows what came of it, also when the money comes late. `priceChanged` reads the plans anew. */
export function useBuying(priceChanged: () => unknown) {
  const page = usePage()
  let waitsFor: string | undefined

  async function succeed() {
    await readMembership()
    if (await page.untilTop())
      jump_url('/pages/vip/recharge_completed', { type: 'success' }, 'redirectTo')
  }
  // Without the check that `what` is set, an event lacking it would match `waitsFor` before the
  // first purchase.
  onNews('paymentSettled', ({ isPaid, what }) => isPaid && what && what === waitsFor ? succeed() : readMembership())

  return async (bill: Bill) => {
    waitsFor = bill.what
    const outcome = await pay(bill)
    if (outcome === 'changed')
      return priceChanged()
    if (outcome === 'paid')
      return succeed()
    if (outcome === 'failed' && await page.untilTop())
      jump_url('/pages/vip/recharge_completed', { type: 'fail' })
  }
}
