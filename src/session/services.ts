import type { CurrentUser } from '@/wire/user'

/**
 * What signing in starts and signing out ends. `main.ts` registers the database and the messaging, which this folder
 * can't import.
 */
export interface SessionServices {
  /** Opens the user's database. Rejects if that fails. */
  openStore: (user: CurrentUser) => Promise<void>
  closeStore: () => Promise<void>
  /** Connects in the background. */
  connect: () => void
  /** Disconnects and waits for running packet handlers. */
  disconnect: () => Promise<void>
  /** Fetches what arrived while the app was away. */
  catchUp: () => Promise<void>
}

const doNothing = async () => {}

export const sessionServices: SessionServices = {
  openStore: doNothing,
  closeStore: doNothing,
  connect() {},
  disconnect: doNothing,
  catchUp: doNothing,
}
