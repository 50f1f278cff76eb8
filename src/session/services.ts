import type { CurrentUser } from '@/wire/user'

/**
 * The database and the message connection, which signing in opens and signing out closes. `main.ts` sets these
 * functions, because this folder must not import the messaging.
 */
export interface SessionServices {
  /** Opens the user's database. Rejects if that fails. */
  openStore: (user: CurrentUser) => Promise<void>
  closeStore: () => Promise<void>
  /** Starts connecting to the message server and doesn't wait for the connection. */
  connect: () => void
  /** Disconnects from the message server and waits until received packets have been handled. */
  disconnect: () => Promise<void>
  /** Fetches the messages that arrived while the app was away. */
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
