import { inject, watch } from 'vue'
import { getItem, setItem } from '@/store/cache'
import { pageKey, usePage } from '../page'

type Fields = Record<string, unknown>

declare module '@/store/cache' {
  interface StoredValues {
    /** Contents of forms on open pages, by the page's URL */
    typed: Record<string, Fields>
  }
}

/** Maximum number of saved forms whose pages weren't opened again after a restart */
const MAX_FORMS = 20

/**
 * Saves a long form until its page is closed, because phones with little memory end the app while the camera is open.
 * If the page fills the form from the server, it must call the returned function afterwards to restore the user's
 * input.
 */
export function persistForm(form: Fields): () => void {
  const { route, query } = inject(pageKey)!
  const address = `${route.path}?${new URLSearchParams(query as Record<string, string>)}`
  const others = () => Object.entries(getItem('typed') ?? {}).filter(([one]) => one !== address)
  const saved = getItem('typed')?.[address] ?? {}
  const serialized = () => JSON.stringify(form)
  let initial = ''

  const removeSaved = () => setItem('typed', Object.fromEntries(others()))
  function save() {
    if (serialized() === initial)
      removeSaved()
    else
      setItem('typed', Object.fromEntries([...others().slice(1 - MAX_FORMS), [address, { ...form }]]))
  }
  function restore() {
    initial = serialized()
    for (const [name, value] of Object.entries(saved)) {
      if (typeof form[name] === typeof value)
        form[name] = value
    }
    save()
  }
  restore()
  watch(serialized, save)
  usePage().onUnload(removeSaved)
  return restore
}
