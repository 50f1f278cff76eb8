import type { User } from '../world/people'
import { isWithinMaxDepth, readJson } from '@/common/json'

const CUSTOMER_SERVICE = '1'

const MAX_LENGTH = 20_000

/**
 * Replaces the name and the customer-service mark in a message title with the author's real ones, so that nobody can
 * pose as somebody else.
 */
export function sanitizeMessageTitle(title: string, { name, isCustomer }: Readonly<User>, isGroup = false): string {
  const given = title.length < MAX_LENGTH ? readJson<{ name?: unknown, userType?: unknown }>(title) : undefined
  const { name: claimed, userType, ...rest } = given && isWithinMaxDepth(given) ? given : {}
  const isNamed = isGroup || isCustomer || claimed !== undefined
  const truth = { ...rest, ...isNamed && { name }, ...isCustomer && { userType: CUSTOMER_SERVICE } }
  return Object.keys(truth).length ? JSON.stringify(truth) : ''
}
