import type { BillQuery } from '@/api/bills'
import type { LogMonth } from '@/wire/bank'
import { computed, ref } from 'vue'
import { usePager } from '@/frame/pager'

const PAGE_SIZE = 20

interface LogLine<Entry> {
  month: string
  entry: Entry
  id: string
}

type LoadPage<Entry> = (query: BillQuery) => Promise<{ data: { content: LogMonth<Entry>[] } }>

/**
 * Loads a transaction log page by page and groups it by month. `keyOf` identifies an entry; identical entries on the
 * same page are all shown. Changing the tab or month reloads the list and discards late responses.
 */
export function useBillsByMonth<Entry extends object>(load: LoadPage<Entry>, keyOf: (entry: Entry) => string) {
  const tab = ref(0)
  /** The selected month, for example "2027-01"; empty for all months */
  const month = ref('')

  const list = usePager<LogLine<Entry>>(async ({ pageNum }) => {
    const [timeYear, timeMonth] = month.value.split('-')
    const { data } = await load({ type: tab.value, timeYear, timeMonth, currentPage: pageNum, size: PAGE_SIZE })
    const seen = new Map<string, number>()
    return data.content.flatMap(({ time, gfLogVoList }) => gfLogVoList.map((entry) => {
      const key = keyOf(entry)
      seen.set(key, (seen.get(key) ?? 0) + 1)
      return { month: time, entry, id: `${key} ${seen.get(key)}` }
    }))
  }, { pageSize: PAGE_SIZE })

  const months = computed(() => {
    const groups = new Map<string, Entry[]>()
    for (const line of list.items.value)
      groups.set(line.month, [...groups.get(line.month) ?? [], line.entry])
    return [...groups].map(([time, entries]) => ({ time, entries }))
  })

  function chooseTab(place: number) {
    tab.value = place
    month.value = ''
    list.items.value = []
    return list.restart()
  }

  function chooseMonth(time: string) {
    month.value = time
    list.items.value = []
    return list.restart()
  }

  list.restart()
  return { tab, month, list, months, chooseTab, chooseMonth }
}
export type BillsByMonthState<Entry extends object> = ReturnType<typeof useBillsByMonth<Entry>>
