import type { Ref } from 'vue'
import { ref } from 'vue'
import { formatDate } from '@/common/time/time'
import { usePage } from './page'

const MINUTE_MS = 60_000

/**
 * Returns the current day, by default in the phone's time zone. It follows midnight and corrections of the clock while
 * the page stays open, so that the page updates texts such as "yesterday".
 */
export function useToday(getToday: () => string = formatDate): Readonly<Ref<string>> {
  const page = usePage()
  const day = ref(getToday())
  const update = () => day.value = getToday()
  page.onShow(update)
  page.every(MINUTE_MS, update)
  return day
}
