import { ref, watch } from 'vue'
import { isAnyWaiting } from '@/features/payment/waiting'
import { onNews } from '@/frame/news'
import { usePage } from '@/frame/page'
import { getItem, removeItem, setItem } from '@/store/cache'

/** Somebody who gets a membership */
export interface Recipient {
  uid: number
  avatar: string
  name: string
  vxUserPhone: string
  mealId: number
}

declare module '@/store/cache' {
  interface Stored {
    /** Whom the user is about to buy memberships for; `isOrdered` once an order waits for its money */
    recipients: { people: Recipient[], isOrdered: boolean }
  }
}

/** Finding each friend by telephone takes time: the list outlives a reload, and ends with its page or when it is paid. */
export function useRecipients(usual: () => Recipient[]) {
  const page = usePage()
  const kept = getItem('recipients')
  const isPaid = kept?.isOrdered && !isAnyWaiting()
  const people = ref(kept && !isPaid ? kept.people : usual())

  const keep = (isOrdered: boolean) => setItem('recipients', { people: people.value, isOrdered })
  watch(people, () => keep(false), { deep: true })
  page.onUnload(() => removeItem('recipients'))
  // Ordered before the reload, paid after it
  onNews('paymentSettled', ({ isPaid }) => {
    if (isPaid && kept?.isOrdered && getItem('recipients')?.isOrdered)
      people.value = usual()
  })
  return { people, ordered: () => keep(true) }
}
