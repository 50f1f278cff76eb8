import { shallowReactive } from 'vue'
import { userCustomerInfo } from '@/api/login'

/** By user id: what the server's own record says */
const confirmed = shallowReactive(new Map<number, boolean>())
const asked = new Set<number>()

async function ask(id: number): Promise<void> {
  try {
    const { data } = await userCustomerInfo(id, true)
    confirmed.set(id, data.isCustomer === true)
  }
  catch {
    asked.delete(id)
  }
}

/** Anybody can write into a message that customer service has sent it: only the server's record of the person counts. */
export function isCustomerService(id: number): boolean {
  if (!asked.has(id)) {
    asked.add(id)
    ask(id)
  }
  return confirmed.get(id) ?? false
}
