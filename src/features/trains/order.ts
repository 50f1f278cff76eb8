import type { TrainOrder } from '@/wire/trains'
import { computed, ref } from 'vue'
import { serverNow } from '@/common/time/serverTime'
import { readMoment } from '@/common/time/time'
import { useLoaded } from '@/frame/loaded'
import { onNews } from '@/frame/news'
import { usePage } from '@/frame/page'
import { stateOf } from './state'
import { leftText } from './times'
import './packets'
import '@/messaging/news'

const TICK_MS = 200

/**
 * An order as the railway has it now. It is read again when the server tells of a change, and whenever the page or the
 * connection comes back: what was told in between was heard by nobody. An older answer never replaces a newer one.
 */
export function useTrainOrder(load: () => Promise<TrainOrder>, refresh?: () => Promise<TrainOrder>) {
  const page = usePage()
  const loading = ref(true)
  const left = ref('')
  let ask = load
  const { value: order, face, again: quietly } = useLoaded(() => ask(), { waits: true })

  /** The page shows that it loads. */
  async function reload(): Promise<void> {
    loading.value = true
    await quietly()
    loading.value = false
  }

  /** With a way of its own to ask, a page that is pulled down keeps showing the order. */
  page.onPullDown(() => {
    if (!refresh)
      return reload()
    ask = refresh
    const answer = quietly()
    ask = load
    return answer
  })

  /** Until when it can be paid; 0 once that is done, or can't be any more */
  const limit = computed(() => order.value?.payLimitTime && stateOf(order.value).counts ? readMoment(order.value.payLimitTime) : 0)
  /** The end of the time that was counted down */
  let counted = 0
  page.every(TICK_MS, () => {
    const rest = limit.value - serverNow()
    if (rest > 0)
      counted = limit.value
    left.value = rest > 0 || counted === limit.value ? leftText(rest) : ''
    if (rest <= 0 && counted && counted === limit.value) {
      counted = 0
      reload()
    }
  })

  page.onShow(() => order.value ? quietly() : reload())
  onNews('getTrainDetail', quietly)
  onNews('channelStands', quietly)

  return {
    order,
    face,
    loading,
    /** "09分58秒" until it has to be paid */
    left,
    reload,
    quietly,
  }
}
