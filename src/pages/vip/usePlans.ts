import type { VipPlan } from '@/wire/bank'
import { ref, shallowRef } from 'vue'
import { getKvtPriceList } from '@/api/membership'

const FIRST = 1

/** The plans on offer. What isn't among them can't be ordered. */
export function usePlans() {
  const plans = shallowRef<VipPlan[]>([])
  const state = ref<'loading' | 'failed' | 'ready'>('loading')

  async function load() {
    state.value = plans.value.length ? 'ready' : 'loading'
    try {
      plans.value = (await getKvtPriceList()).data.data
      state.value = 'ready'
    }
    catch {
      state.value = plans.value.length ? 'ready' : 'failed'
    }
  }

  const planBy = (id: number) => plans.value.find(plan => plan.id === id)
  const usual = () => planBy(FIRST) ?? plans.value.at(0)
  load()
  return { plans, state, load, planBy, usual }
}
