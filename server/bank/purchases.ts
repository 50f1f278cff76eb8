import type { Call } from '../kernel'
import type { Stored } from '../world/collection'
import { now } from '../clock'
import { collection } from '../world/collection'

interface Purchase extends Stored {
  key: string
  answer: unknown
  time: number
}

const purchases = collection<Purchase>('purchases')
const purchasesBy = purchases.index(({ key }) => key)

/**
 * What is bought once however often it is asked for: the app keeps the number of a purchase until it has an answer, for
 * days if need be, and a repetition gets the first success. `work` is done in one go with what is kept of it.
 */
export function purchase<T>({ actor, request }: Pick<Call, 'actor' | 'request'>, work: () => T): T {
  const { requestId } = request.query as { requestId?: unknown }
  if (typeof requestId !== 'string')
    return work()
  const key = `${actor.id} ${request.url.split('?')[0]} ${requestId}`
  const first = purchasesBy(key).at(0)
  if (first)
    return first.answer as T
  const answer = work()
  purchases.add({ key, answer, time: now() })
  return answer
}
