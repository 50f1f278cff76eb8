/**
 * The messages by which the development panel, a page around the app in the browser, simulates a phone: its
 * permissions, notifications, keyboard and so on
 */
export interface DevPanelMessages {
  permission: { name: string, state: 'granted' | 'refused' | 'blocked' | 'ask' }
  back: object
  hide: object
  show: object
  link: { text: string }
  /** The payload of the notification that was tapped, as an object or JSON */
  notice: { payload: unknown }
  keyboard: { height: number }
  /** The SIM card's telephone number */
  sim: { telephone: string }
  network: { online: boolean }
  /** The simulated position as "latitude,longitude"; empty for the real one */
  position: { at: string }
  open: { url: string }
  /** Opens a chat about an article, as the second-hand shop does */
  goods: { context: object }
  signIn: { token: string, user: object }
}

/** The window of the development panel; undefined if the app runs without it */
export const devPanel = typeof window !== 'undefined' && window.parent !== window ? window.parent : undefined

type Listener = (message: never) => void
const listeners = new Map<keyof DevPanelMessages, Set<Listener>>()

export function onDevPanelMessage<K extends keyof DevPanelMessages>(type: K, listener: (message: DevPanelMessages[K]) => void): void {
  listeners.set(type, (listeners.get(type) ?? new Set()).add(listener as Listener))
}

globalThis.addEventListener?.('message', ({ data, origin, source }) => {
  const fromPanel = origin === location.origin && data?.source === 'mivora-panel'
  if (fromPanel && (source === window.parent || source === window))
    listeners.get(data.type)?.forEach(listener => listener(data as never))
})
