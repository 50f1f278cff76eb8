import type { Ref } from 'vue'
import { ref } from 'vue'
import { serverNow } from '@/common/time/serverTime'
import { formatDate } from '@/common/time/time'
import { usePage } from '@/frame/page'

const SECOND_MS = 1000

/** Returns the current day. It changes at midnight, so that the page updates texts such as "yesterday". */
export function useToday(): Readonly<Ref<string>> {
  const page = usePage()
  const today = ref('')
  let stop = () => {}

  function update() {
    today.value = formatDate()
    stop()
    const now = serverNow()
    stop = page.after(new Date(now).setHours(24, 0, 0, 0) - now + SECOND_MS, update)
  }

  update()
  page.onShow(update)
  return today
}
