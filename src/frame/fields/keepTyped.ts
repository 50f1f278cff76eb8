import { inject, watch } from 'vue'
import { getItem, setItem } from '@/store/cache'
import { pageKey, usePage } from '../page'

type Fields = Record<string, unknown>

declare module '@/store/cache' {
  interface Stored {
    /** What is typed on pages that are open, by their address */
    typed: Record<string, Fields>
  }
}

/** Pages that a restart has closed and that nobody opened again */
const MOST = 20

/**
 * What is typed into a long form outlives a restart of the app: small phones end it when they open their camera. It goes
 * with its page. A page that fills the form from the server calls the answer afterwards.
 */
export function keepTyped(form: Fields): () => void {
  const { route, query } = inject(pageKey)!
  const address = `${route.path}?${new URLSearchParams(query as Record<string, string>)}`
  const others = () => Object.entries(getItem('typed') ?? {}).filter(([one]) => one !== address)
  const kept = getItem('typed')?.[address] ?? {}
  const now = () => JSON.stringify(form)
  let untouched = ''

  const forget = () => setItem('typed', Object.fromEntries(others()))
  function keep() {
    if (now() === untouched)
      forget()
    else
      setItem('typed', Object.fromEntries([...others().slice(1 - MOST), [address, { ...form }]]))
  }
  function retype() {
    untouched = now()
    for (const [name, value] of Object.entries(kept)) {
      if (typeof form[name] === typeof value)
        form[name] = value
    }
    keep()
  }
  retype()
  watch(now, keep)
  usePage().onUnload(forget)
  return retype
}
