import { ref } from 'vue'
import { usePage } from '@/frame/page'
import { today } from './trainTimes'

const MINUTE_MS = 60_000

/** The current day in China, kept up to date on pages that stay open over midnight */
export function useTodayInChina() {
  const page = usePage()
  const day = ref(today())
  const updateDay = () => day.value = today()
  page.onShow(updateDay)
  page.every(MINUTE_MS, updateDay)
  return day
}
