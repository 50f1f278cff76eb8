import type { StoreEvaluate } from '@/wire/merchants'
import { storeEvaluateList } from '@/api/merchants'
import { onNews } from '@/frame/news'
import { usePager } from '@/frame/pager'

/** What guests say of the merchant that `idNow` names, the newest first. An own review stands there at once. */
export function useReviews(idNow: () => number | string | undefined, written: () => unknown = () => {}) {
  const reviews = usePager<StoreEvaluate>(async ({ pageNum }) => (await storeEvaluateList(idNow()!, pageNum - 1)).data, { key: ({ id, createTime, content, userName }) => id ?? `${createTime} ${userName} ${content}` })
  onNews('evaluate_success', () => {
    if (idNow() === undefined)
      return
    reviews.restart()
    written()
  })
  return reviews
}
