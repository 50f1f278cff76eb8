import { createRateLimiter } from '../rateLimiter'

const HOUR_MS = 3600_000

/**
 * How often somebody may look up telephone numbers of users and numbers of meetings: 300 times an hour when signed in,
 * otherwise 2000 times from one IP address. This keeps people from finding out which numbers exist.
 */
export const limitLookups = createRateLimiter(300, HOUR_MS)
export const limitAnonymousLookups = createRateLimiter(2000, HOUR_MS)
