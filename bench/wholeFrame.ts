/**
 * What stands in the page waits up to a whole frame until it is drawn. Measures count the whole one, so that chance
 * doesn't decide, and what takes less than the clock can tell doesn't either.
 */
export const FRAME_MS = 1000 / 60
