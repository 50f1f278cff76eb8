import type { PiniaPluginContext, StoreGeneric } from 'pinia'
import { readPreferences } from './preferences'
import { useRoot } from './root'

const stores = new Set<StoreGeneric>()

/** A plug-in: every store becomes known with its first use, also those that features bring along. */
export function knowStores({ store }: PiniaPluginContext): void {
  stores.add(store)
}

/** Each store goes back to how it begins; what the device itself prefers is read anew. */
export function emptyStores(): void {
  const root = useRoot()
  const { is_onShow } = root
  stores.forEach(store => store.$reset())
  // Signing out must not look like a return of the app to the front, which would check for a new version.
  root.is_onShow = is_onShow
  readPreferences()
}
