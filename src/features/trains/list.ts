import type { TrainQuery } from '@/api/trains'
import type { TrainListing } from '@/wire/trains'
import { ref, shallowRef } from 'vue'
import { queryLeftTicket } from '@/api/trains'

/** Trains of a day. Only the answer to the newest question counts: an older one would show another day's trains. */
export function useTrainList(query: () => TrainQuery) {
  /** Nothing when no train runs */
  const trains = shallowRef<TrainListing[] | undefined>([])
  const loading = ref(true)
  const failed = ref(false)
  let asked = 0

  async function load(): Promise<void> {
    const own = ++asked
    loading.value = true
    failed.value = false
    trains.value = []
    try {
      const answer = await queryLeftTicket(query())
      if (own === asked)
        trains.value = answer
    }
    catch {
      failed.value ||= own === asked
    }
    finally {
      loading.value &&= own !== asked
    }
  }

  return { trains, loading, failed, load }
}

export type TrainList = ReturnType<typeof useTrainList>
