import { allowance } from '../allowance'

const HOUR_MS = 3600_000

/** Nobody goes through all numbers to see whose they are: neither with an account, nor from one place without. */
export const mayLookUp = allowance(300, HOUR_MS)
export const strangerMayLookUp = allowance(2000, HOUR_MS)
