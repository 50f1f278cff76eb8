import type { BillQuery } from '@/api/bills'
import type { Month } from '@/wire/bank'
import { computed, ref } from 'vue'
import { usePager } from '@/frame/pager'

const SIZE = 20

interface Line<Entry> {
  month: string
  entry: Entry
  id: string
}

type Load<Entry> = (query: BillQuery) => Promise<{ data: { content: Month<Entry>[] } }>

/**
 * A log that comes page by page in months. `keyOf` tells its entries apart; of two that are alike both are shown. The tab and the chosen month start it anew;
 * what comes late for another one is dropped.
 */
export function useBills<Entry extends object>(load: Load<Entry>, keyOf: (entry: Entry) => string) {
  const tab = ref(0)
  /** "2027-01"; empty: all */
  const month = ref('')

  const list = usePager<Line<Entry>>(async ({ pageNum }) => {
    const [timeYear, timeMonth] = month.value.split('-')
    const { data } = await load({ type: tab.value, timeYear, timeMonth, currentPage: pageNum, size: SIZE })
    const seen = new Map<string, number>()
    return data.content.flatMap(({ time, gfLogVoList }) => gfLogVoList.map((entry) => {
      const key = keyOf(entry)
      seen.set(key, (seen.get(key) ?? 0) + 1)
      return { month: time, entry, id: `${key} ${seen.get(key)}` }
    }))
  }, { pageSize: SIZE })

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
export type Bills<Entry extends object> = ReturnType<typeof useBills<Entry>>
