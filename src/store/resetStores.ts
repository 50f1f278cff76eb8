import type { PiniaPluginContext, StoreGeneric } from 'pinia'
import { readPreferences } from './preferences'
import { useRoot } from './root'

const stores = new Set<StoreGeneric>()

/** A Pinia plug-in that remembers every store, also those of features. */
export function trackStores({ store }: PiniaPluginContext): void {
  stores.add(store)
}

/** Resets all stores and reloads the device's preferences. */
export function resetStores(): void {
  const root = useRoot()
  const { is_onShow } = root
  stores.forEach(store => store.$reset())
  // Otherwise signing out would count as a return to the front and trigger a version check.
  root.is_onShow = is_onShow
  readPreferences()
}
