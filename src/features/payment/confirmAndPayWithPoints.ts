import { openPageForResult } from '@/frame/navigation'
import { withLoadingMask } from '@/frame/overlays'
import { ensureErrorShown } from '@/frame/submit'

/** What the payment page shows above the keypad for the pay password */
export interface PointsBill {
  /** The price in points, without the fee; undefined when points are withdrawn, not spent */
  money?: number | string
  title?: string
  tips?: string
}

/** What the user has approved: the total in points including the fee, and the encrypted pay password as proof */
export interface PointsApproval {
  gfPriceEnd: string
  password: string
}

interface Purchase<Bought> extends PointsBill {
  /** The text of the loading mask during the request */
  busy?: string
  /**
   * Sends the purchase. The request needs an idempotency key (`makes` of `ajax`), so that a retry doesn't charge twice.
   */
  buy: (agreed: PointsApproval) => Promise<Bought>
}

/**
 * Asks the user for the pay password, then sends a purchase in points with `buy`. Returns the result of `buy`;
 * undefined if the user cancelled, or if it failed, which the user has been told.
 */
export async function confirmAndPayWithPoints<Bought>({ busy = '支付中...', buy, ...bill }: Purchase<Bought>): Promise<Bought | undefined> {
  const approval = await openPageForResult<PointsApproval>('/pages/choose_payment/choose_payment', { type: 'points' }, bill satisfies PointsBill)
  try {
    return approval && await withLoadingMask(busy, buy(approval))
  }
  catch (error) {
    ensureErrorShown(error)
  }
}
