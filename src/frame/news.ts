import type { Id } from '@/common/ids'
import mitt from 'mitt'
import { getCurrentInstance, onScopeDispose } from 'vue'

/**
 * News of the app: each reaches every living listener. What a picker hands back to the page
 * that opened it is no news; see `askPage`. Features add their events with `declare module`.
 */
export interface News {
  /** The app came to the front, or went to the back. */
  appShow: void
  appHide: void
  networkBack: void
  /** The app was opened by a link of its own scheme. */
  launchLink: string
  /** Two quick taps on the tab that is open */
  tabDoubleTap: number
  /** The server refuses the token that a request was sent with. */
  tokenRefused: string
  /** Somebody, by the id, has another picture. */
  newFace: Id
  /** The number on the app's icon. */
  setAppBadge: number
}

type Events = { [K in keyof News]: News[K] }

const bus = mitt<Events>()

export function raise<K extends keyof News>(...[name, news]: News[K] extends void ? [K] : [K, News[K]]): void {
  bus.emit(name, news as Events[K])
}

/** Listens until the page or component that asks has ended; outside of one, until the returned function is called. */
export function onNews<K extends keyof News>(name: K, listener: (news: News[K]) => void): () => void {
  bus.on(name, listener as never)
  const stop = () => bus.off(name, listener as never)
  if (getCurrentInstance())
    onScopeDispose(stop)
  return stop
}
