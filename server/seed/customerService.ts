import { users } from '../world/people'
import { seedPerson } from './people'

/** Creates the customer service account. Users can write to it without being its friend. */
export async function seedCustomerService(): Promise<void> {
  const { id } = await seedPerson({ name: 'Mivora客服', gender: 0, motto: '每天 9:00 - 21:00 为你服务' })
  users.change(id, { isCustomer: true })
}
