import { openPageForResult } from '@/frame/navigation'
import { withLoadingMask } from '@/frame/overlays'
import { showFailure } from '@/frame/submit'

/** Displayed above the keypad for the pay password */
export interface PointsBill {
  /** The amount in points, without the fee; undefined when points are withdrawn, not spent */
  money?: number | string
  title?: string
  tips?: string
}

/** The encrypted pay password, and the total with its fee that the user has agreed to */
export interface PointsApproval {
  gfPriceEnd: string
  password: string
}

interface Purchase<Bought> extends PointsBill {
  /** Displayed during the request */
  busy?: string
  /** Sends the purchase. The request needs an idempotency key (`makes` of `ajax`), so that a retry doesn't charge twice. */
  buy: (agreed: PointsApproval) => Promise<Bought>
}

/**
 * Takes a payment in points: the user enters the pay password, then `buy` sends the purchase. Returns its result;
 * undefined if the user cancelled, or if it failed, which the user has been told.
 */
export async function payWithPoints<Bought>({ busy = '支付中...', buy, ...bill }: Purchase<Bought>): Promise<Bought | undefined> {
  const agreed = await openPageForResult<PointsApproval>('/pages/choose_payment/choose_payment', { type: 'points' }, bill satisfies PointsBill)
  try {
    return agreed && await withLoadingMask(busy, buy(agreed))
  }
  catch (error) {
    showFailure(error)
  }
}
