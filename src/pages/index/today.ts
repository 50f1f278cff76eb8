import type { Ref } from 'vue'
import { ref } from 'vue'
import { serverNow } from '@/common/time/serverTime'
import { formatTime } from '@/common/time/time'
import { usePage } from '@/frame/page'

const SECOND_MS = 1000

/** The current day; times that are told from it change at midnight. */
export function useToday(): Readonly<Ref<string>> {
  const page = usePage()
  const today = ref('')
  let stop = () => {}

  function look() {
    today.value = formatTime()
    stop()
    const now = serverNow()
    stop = page.after(new Date(now).setHours(24, 0, 0, 0) - now + SECOND_MS, look)
  }

  look()
  page.onShow(look)
  return today
}
