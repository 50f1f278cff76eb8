import { createQueue } from '@/common/flow/createQueue'

/** Runs signing in, signing out and switching accounts one after the other. */
export const enqueueAccountChange = createQueue()
