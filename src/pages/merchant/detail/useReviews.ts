import type { StoreEvaluate } from '@/wire/merchants'
import { storeEvaluateList } from '@/api/merchants'
import { onAppEvent } from '@/frame/appEvents'
import { usePager } from '@/frame/pager'

/**
 * The reviews of a merchant, page by page. When the user has published one, they are reloaded and `onPublished` is
 * called.
 */
export function useReviews(merchantId: () => number | string | undefined, onPublished: () => unknown = () => {}) {
  const reviews = usePager<StoreEvaluate>(async ({ pageNum }) => (await storeEvaluateList(merchantId()!, pageNum - 1)).data, { key: ({ id, createTime, content, userName }) => id ?? `${createTime} ${userName} ${content}` })
  onAppEvent('evaluate_success', () => {
    if (merchantId() === undefined)
      return
    reviews.restart()
    onPublished()
  })
  return reviews
}
