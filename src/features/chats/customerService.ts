import { shallowReactive } from 'vue'
import { userCustomerInfo } from '@/api/login'

/** Whether a user is customer service, by user id, as confirmed by the server */
const confirmed = shallowReactive(new Map<number, boolean>())
const requested = new Set<number>()

async function checkWithServer(id: number): Promise<void> {
  try {
    const { data } = await userCustomerInfo(id, true)
    confirmed.set(id, data.isCustomer === true)
  }
  catch {
    requested.delete(id)
  }
}

/**
 * Returns whether the server confirms that this user is customer service. Messages can't prove it: anybody could claim
 * it in a message.
 */
export function isCustomerService(id: number): boolean {
  if (!requested.has(id)) {
    requested.add(id)
    checkWithServer(id)
  }
  return confirmed.get(id) ?? false
}
