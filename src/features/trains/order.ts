import type { TrainOrder } from '@/wire/trains'
import { computed, ref, shallowRef } from 'vue'
import { serverNow } from '@/common/time/serverTime'
import { readMoment } from '@/common/time/time'
import { onNews } from '@/frame/news'
import { usePage } from '@/frame/page'
import { leftText } from './times'
import './packets'
import '@/messaging/news'

const TICK_MS = 200

/**
 * An order as the railway has it now. It is read again when the server tells of a change, and whenever the page or the
 * connection comes back: what was told in between was heard by nobody. An older answer never replaces a newer one.
 */
export function useTrainOrder(load: () => Promise<TrainOrder>) {
  const page = usePage()
  const order = shallowRef<TrainOrder>()
  const loading = ref(true)
  const failed = ref(false)
  const left = ref('')
  let asked = 0
  let shown = 0

  async function read(by = load): Promise<void> {
    const own = ++asked
    try {
      const answer = await by()
      if (own < shown)
        return
      shown = own
      order.value = answer
      failed.value = false
    }
    catch (error) {
      failed.value ||= own > shown
      throw error
    }
  }

  const quietly = () => read().catch(() => {})

  /** The page shows that it loads. */
  async function reload(by = load): Promise<void> {
    loading.value = true
    await read(by).catch(() => {})
    loading.value = false
  }

  const limit = computed(() => order.value?.payLimitTime ? readMoment(order.value.payLimitTime) : 0)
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
    loading,
    failed,
    /** "09分58秒" until it has to be paid */
    left,
    reload,
    quietly,
  }
}

export type TrainOrderState = ReturnType<typeof useTrainOrder>
