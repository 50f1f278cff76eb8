/*
 * Loads the membership plans and offers lookup by id, with a default choice.
 */
import { computed } from 'vue'
import { getKvtPriceList } from '@/api/membership'
import { useRequest } from '@/frame/useRequest'

const DEFAULT_PLAN_ID = 1

/** The membership plans on offer */
export function useMembershipPlans() {
  const { value, loadState, reload } = useRequest(async () => (await getKvtPriceList()).data.data)
  const plans = computed(() => value.value ?? [])
  const findPlan = (id: number) => plans.value.find(plan => plan.id === id)
  const getDefaultPlan = () => findPlan(DEFAULT_PLAN_ID) ?? plans.value.at(0)
  // Loaded plans keep the state at 'ready', whatever `loadState` says during a reload. An empty
  // list counts as loaded, too.
  return { plans, state: computed(() => value.value ? 'ready' : loadState.value), load: reload, findPlan, getDefaultPlan }
}
