import type { Id } from '@/common/ids'
import mitt from 'mitt'
import { getCurrentInstance, onScopeDispose } from 'vue'

/**
 * Events that reach every listener in the app. Features add their own with `declare module`. To get a result from
 * another page, use `openPageForResult` instead.
 */
export interface AppEvents {
  /** `appShow`: the app came to the front. `appHide`: it went to the background. */
  appShow: void
  appHide: void
  networkBack: void
  /** The app was opened by this link with its own URL scheme. */
  launchLink: string
  /** The tab with this index was tapped twice quickly while it was selected. */
  tabDoubleTap: number
  /** The server has rejected this token of a sign-in, which may no longer be the current one. */
  tokenRefused: string
  /** The avatar of the user with this id has changed. */
  avatarChanged: Id
  /** Shows this number on the app's icon. */
  setAppBadge: number
}

type EventMap = { [K in keyof AppEvents]: AppEvents[K] }

const bus = mitt<EventMap>()

export function emitAppEvent<K extends keyof AppEvents>(...[name, payload]: AppEvents[K] extends void ? [K] : [K, AppEvents[K]]): void {
  bus.emit(name, payload as EventMap[K])
}

/**
 * Adds a listener for an app event, which is removed when the calling component is unmounted. Outside of components,
 * call the returned function to remove it.
 */
export function onAppEvent<K extends keyof AppEvents>(name: K, listener: (payload: AppEvents[K]) => void): () => void {
  bus.on(name, listener as never)
  const stop = () => bus.off(name, listener as never)
  if (getCurrentInstance())
    onScopeDispose(stop)
  return stop
}
