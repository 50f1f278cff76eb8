import { askPage } from '@/frame/navigation'
import { whileLoading } from '@/frame/overlays'
import { tellFailure } from '@/frame/submit'

/** What the user reads above the keypad */
export interface PointsBill {
  /** In points, without the fee; nothing where points aren't spent but taken out */
  money?: number | string
  title?: string
  tips?: string
}

/** The pay password, encrypted, and the sum with its fee that the user has agreed to */
export interface Agreed {
  gfPriceEnd: string
  password: string
}

interface Purchase<Bought> extends PointsBill {
  /** Stands on the mask while the server is asked. */
  busy?: string
  /** Its request names what is bought (`makes` of `ajax`), so that a lost answer costs nobody twice. */
  buy: (agreed: Agreed) => Promise<Bought>
}

/**
 * Takes points: the user types the pay password, then `buy` asks the server. Answers what that answered; nothing when
 * the user turned back, or when the server refused and has said why.
 */
export async function payWithPoints<Bought>({ busy = '支付中...', buy, ...bill }: Purchase<Bought>): Promise<Bought | undefined> {
  const agreed = await askPage<Agreed>('/pages/choose_payment/choose_payment', { type: 'points' }, bill satisfies PointsBill)
  try {
    return agreed && await whileLoading(busy, buy(agreed))
  }
  catch (error) {
    tellFailure(error)
  }
}
