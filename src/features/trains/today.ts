import { ref } from 'vue'
import { usePage } from '@/frame/page'
import { today } from './times'

const MINUTE_MS = 60_000

/** The railway's day, for a page that may stand over midnight */
export function useToday() {
  const page = usePage()
  const day = ref(today())
  const follow = () => day.value = today()
  page.onShow(follow)
  page.every(MINUTE_MS, follow)
  return day
}
