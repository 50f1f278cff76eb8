/** In browsers, the development panel around the app can simulate a phone: its permissions, notifications, keyboard and so on. */
export interface PanelMessages {
  permission: { name: string, state: 'granted' | 'refused' | 'blocked' | 'ask' }
  back: object
  hide: object
  show: object
  link: { text: string }
  /** The payload of a tapped notification, as an object or JSON */
  notice: { payload: unknown }
  keyboard: { height: number }
  /** The SIM card's telephone number */
  sim: { telephone: string }
  network: { online: boolean }
  /** The simulated position as "latitude,longitude"; empty for the real one */
  position: { at: string }
  open: { url: string }
  /** The second-hand shop opens a chat about an article. */
  goods: { context: object }
  signIn: { token: string, user: object }
}

/** The window of the development panel, if the app runs in it */
export const devPanel = typeof window !== 'undefined' && window.parent !== window ? window.parent : undefined

type Listener = (message: never) => void
const listeners = new Map<keyof PanelMessages, Set<Listener>>()

export function onPanelMessage<K extends keyof PanelMessages>(type: K, listener: (message: PanelMessages[K]) => void): void {
  listeners.set(type, (listeners.get(type) ?? new Set()).add(listener as Listener))
}

globalThis.addEventListener?.('message', ({ data, origin, source }) => {
  const fromPanel = origin === location.origin && data?.source === 'mivora-panel'
  if (fromPanel && (source === window.parent || source === window))
    listeners.get(data.type)?.forEach(listener => listener(data as never))
})
