import type { PiniaPluginContext, StoreGeneric } from 'pinia'
import { applySavedPreferences } from './preferences'
import { useRoot } from './root'

const stores = new Set<StoreGeneric>()

/** A Pinia plug-in that remembers every store, also those of features, for `resetStores`. */
export function trackStores({ store }: PiniaPluginContext): void {
  stores.add(store)
}

/** Resets all stores and reloads the device's preferences. */
export function resetStores(): void {
  const root = useRoot()
  const { is_onShow } = root
  stores.forEach(store => store.$reset())
  // Keeps `is_onShow`: its initial value would trigger a version check, as if the app had come to the front.
  root.is_onShow = is_onShow
  applySavedPreferences()
}
