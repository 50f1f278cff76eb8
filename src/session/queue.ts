import { turns } from '@/common/flow/turns'

/** Signing in, out and over to another account run one after the other, never into each other. */
export const inTurn = turns()
