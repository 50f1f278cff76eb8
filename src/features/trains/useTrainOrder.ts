import type { TrainOrder } from '@/wire/trains'
import { computed, ref } from 'vue'
import { serverNow } from '@/common/time/serverTime'
import { parseTimeOrNow } from '@/common/time/time'
import { onAppEvent } from '@/frame/appEvents'
import { usePage } from '@/frame/page'
import { useRequest } from '@/frame/useRequest'
import { trainOrderBannerOf } from './orderState'
import { formatCountdown } from './trainTimes'
import './packets'
import '@/messaging/appEvents'

const COUNTDOWN_INTERVAL_MS = 200

/**
 * A train ticket order, kept up to date: reloads when the server reports a change, and when the page is shown again or
 * the connection is back, because reports may have been missed. Older responses never replace newer ones.
 */
export function useTrainOrder(load: () => Promise<TrainOrder>, refresh?: () => Promise<TrainOrder>) {
  const page = usePage()
  const loading = ref(true)
  const left = ref('')
  let request = load
  const { value: order, loadState, reload: reloadQuietly } = useRequest(() => request(), { isManual: true })

  /** Reloads the order and shows a loading state meanwhile. */
  async function reload(): Promise<void> {
    loading.value = true
    await reloadQuietly()
    loading.value = false
  }

  /** Pulling the page down loads the order with `refresh`, if given, and keeps it visible meanwhile. */
  page.onPullDown(() => {
    if (!refresh)
      return reload()
    request = refresh
    const answer = reloadQuietly()
    request = load
    return answer
  })

  /** The time at which the order must be paid; 0 if there's nothing to pay */
  const deadline = computed(() => order.value?.payLimitTime && trainOrderBannerOf(order.value).hasCountdown ? parseTimeOrNow(order.value.payLimitTime) : 0)
  /**
   * The deadline to which the app is counting down. It's cleared at the end, so that the order is reloaded only once.
   */
  let countedDeadline = 0
  page.every(COUNTDOWN_INTERVAL_MS, () => {
    const remainingMs = deadline.value - serverNow()
    if (remainingMs > 0)
      countedDeadline = deadline.value
    left.value = remainingMs > 0 || countedDeadline === deadline.value ? formatCountdown(remainingMs) : ''
    if (remainingMs <= 0 && countedDeadline && countedDeadline === deadline.value) {
      countedDeadline = 0
      reload()
    }
  })

  page.onShow(() => order.value ? reloadQuietly() : reload())
  onAppEvent('getTrainDetail', reloadQuietly)
  onAppEvent('channelConnected', reloadQuietly)

  return {
    order,
    loadState,
    loading,
    /** The time left to pay, for example "09分58秒" */
    left,
    reload,
    reloadQuietly,
  }
}
