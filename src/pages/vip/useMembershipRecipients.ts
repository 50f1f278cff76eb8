import { ref, watch } from 'vue'
import { hasPendingPayments } from '@/features/payment/pendingPayments'
import { onAppEvent } from '@/frame/appEvents'
import { usePage } from '@/frame/page'
import { getItem, removeItem, setItem } from '@/store/cache'

/** A person for whom the user buys a membership */
export interface Recipient {
  uid: number
  avatar: string
  name: string
  vxUserPhone: string
  mealId: number
}

declare module '@/store/cache' {
  interface StoredValues {
    /** The people for whom the user is buying memberships. `isOrdered` is true while their order waits for payment. */
    recipients: { people: Recipient[], isOrdered: boolean }
  }
}

/**
 * The people for whom the user buys memberships. Finding each one by phone number takes time, so the list survives a
 * reload. It is deleted when the page closes or the order is paid.
 */
export function useMembershipRecipients(createDefault: () => Recipient[]) {
  const page = usePage()
  const saved = getItem('recipients')
  const isPaid = saved?.isOrdered && !hasPendingPayments()
  const people = ref(saved && !isPaid ? saved.people : createDefault())

  const save = (isOrdered: boolean) => setItem('recipients', { people: people.value, isOrdered })
  watch(people, () => save(false), { deep: true })
  page.onUnload(() => removeItem('recipients'))
  // If the app was reloaded between the order and its payment, this page still lists the people whose memberships are
  // now paid. Starts a new list, so that the user doesn't pay for them again.
  onAppEvent('paymentSettled', ({ isPaid }) => {
    if (isPaid && saved?.isOrdered && getItem('recipients')?.isOrdered)
      people.value = createDefault()
  })
  return { people, markOrdered: () => save(true) }
}
