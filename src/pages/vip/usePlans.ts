/*
 * Loads the plans on offer and finds one by id, or a usual one.
 */
import { computed } from 'vue'
import { getKvtPriceList } from '@/api/membership'
import { useLoaded } from '@/frame/loaded'

const FIRST = 1

/** The plans on offer. What isn't among them can't be ordered. */
export function usePlans() {
  const { value, face, again } = useLoaded(async () => (await getKvtPriceList()).data.data)
  const plans = computed(() => value.value ?? [])
  const planBy = (id: number) => plans.value.find(plan => plan.id === id)
  // Falls back to the first plan in the list if id 1 is missing; undefined while the list is
  // empty.
  const usual = () => planBy(FIRST) ?? plans.value.at(0)
  return { plans, state: computed(() => value.value ? 'ready' : face.value), load: again, planBy, usual }
}
