import { ref } from 'vue'
import { usePage } from '@/frame/page'
import { today } from './trainTimes'

const MINUTE_MS = 60_000

/** The current day in China, for pages that may stay open over midnight */
export function useToday() {
  const page = usePage()
  const day = ref(today())
  const follow = () => day.value = today()
  page.onShow(follow)
  page.every(MINUTE_MS, follow)
  return day
}
