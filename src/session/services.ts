import type { CurrentUser } from '@/wire/user'

/**
 * What a sign-in brings to life and a sign-out ends. The rooms below this one join in `main.ts`:
 * the local store and the channel.
 */
export interface Services {
  /** Opens the user's database; rejects when it can't be opened. */
  openStore: (user: CurrentUser) => Promise<void>
  closeStore: () => Promise<void>
  /** Connects the channel; nobody waits for it. */
  connect: () => void
  /** Ends the channel and lets running handlers finish. */
  disconnect: () => Promise<void>
  /** Fetches what arrived while the app was away. */
  catchUp: () => Promise<void>
}

const nothing = async () => {}

export const services: Services = {
  openStore: nothing,
  closeStore: nothing,
  connect() {},
  disconnect: nothing,
  catchUp: nothing,
}
