import type { User } from '../world/people'
import { isWithinMaxDepth, tryParseJson } from '@/common/json'

const CUSTOMER_SERVICE = '1'

const MAX_LENGTH = 20_000

/**
 * Replaces the name and the customer-service mark in a message title, which its author could have forged, with the real
 * ones of the given user.
 */
export function replaceForgedNameInTitle(title: string, { name, isCustomer }: Readonly<User>, isGroup = false): string {
  const given = title.length < MAX_LENGTH ? tryParseJson<{ name?: unknown, userType?: unknown }>(title) : undefined
  const { name: claimedName, userType, ...rest } = given && isWithinMaxDepth(given) ? given : {}
  const isNamed = isGroup || isCustomer || claimedName !== undefined
  const sanitized = { ...rest, ...isNamed && { name }, ...isCustomer && { userType: CUSTOMER_SERVICE } }
  return Object.keys(sanitized).length ? JSON.stringify(sanitized) : ''
}
