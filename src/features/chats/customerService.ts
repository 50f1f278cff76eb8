import { shallowReactive } from 'vue'
import { userCustomerInfo } from '@/api/login'

/** The server's answers to whether a user is customer service, by user id */
const answersByUserId = shallowReactive(new Map<number, boolean>())
const requestedIds = new Set<number>()

async function checkWithServer(id: number): Promise<void> {
  try {
    const { data } = await userCustomerInfo(id, true)
    answersByUserId.set(id, data.isCustomer === true)
  }
  catch {
    requestedIds.delete(id)
  }
}

/**
 * Returns whether the server has confirmed that this user is customer service. The first call asks the server and
 * returns false; templates update when the answer arrives. Messages can't prove it: anybody could claim it in a
 * message.
 */
export function isKnownAsCustomerService(id: number): boolean {
  if (!requestedIds.has(id)) {
    requestedIds.add(id)
    checkWithServer(id)
  }
  return answersByUserId.get(id) ?? false
}
