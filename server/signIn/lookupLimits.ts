import { createRateLimiter } from '../rateLimiter'

const HOUR_MS = 3600_000

/** Rate limits for finding users by telephone number, by user or by address, so that nobody can try out all numbers */
export const limitLookups = createRateLimiter(300, HOUR_MS)
export const limitAnonymousLookups = createRateLimiter(2000, HOUR_MS)
