/**
 * In a browser the development panel plays the phone: it refuses permissions, taps notices,
 * sends the app to the back. It stands around the app and speaks by messages.
 */
export interface PanelMessages {
  permission: { name: string, state: 'granted' | 'refused' | 'blocked' | 'ask' }
  back: object
  hide: object
  show: object
  link: { text: string }
  /** As the push service hands it over: a record, or its text */
  notice: { payload: unknown }
  keyboard: { height: number }
  /** The number of the card in the phone */
  sim: { telephone: string }
  network: { online: boolean }
  /** Where the phone is, "latitude,longitude"; empty: where the browser is */
  position: { at: string }
  open: { url: string }
  /** The idle-goods service asks to talk about something. */
  goods: { context: object }
  signIn: { token: string, user: object }
}

/** The window of the panel, where the app stands in it */
export const panel = typeof window !== 'undefined' && window.parent !== window ? window.parent : undefined

type Listener = (message: never) => void
const listeners = new Map<keyof PanelMessages, Set<Listener>>()

export function onPanel<K extends keyof PanelMessages>(type: K, listener: (message: PanelMessages[K]) => void): void {
  listeners.set(type, (listeners.get(type) ?? new Set()).add(listener as Listener))
}

globalThis.addEventListener?.('message', ({ data, origin, source }) => {
  const fromPanel = origin === location.origin && data?.source === 'mivora-panel'
  if (fromPanel && (source === window.parent || source === window))
    listeners.get(data.type)?.forEach(listener => listener(data as never))
})
