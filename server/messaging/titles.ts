import type { User } from '../world/people'
import { isShallow, readJson } from '@/common/json'

const CUSTOMER_SERVICE = '1'

const LONGEST = 20_000

/** Who stands behind a chat, only the server says: an app adds what a message quotes and whom it calls. */
export function titleWith(title: string, { name, isCustomer }: Readonly<User>, isGroup = false): string {
  const given = title.length < LONGEST ? readJson<{ name?: unknown, userType?: unknown }>(title) : undefined
  const { name: claimed, userType, ...rest } = given && isShallow(given) ? given : {}
  const isNamed = isGroup || isCustomer || claimed !== undefined
  const truth = { ...rest, ...isNamed && { name }, ...isCustomer && { userType: CUSTOMER_SERVICE } }
  return Object.keys(truth).length ? JSON.stringify(truth) : ''
}
