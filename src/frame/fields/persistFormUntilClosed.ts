import { inject, watch } from 'vue'
import { getItem, setItem } from '@/store/cache'
import { pageKey, usePage } from '../page'

type Fields = Record<string, unknown>

declare module '@/store/cache' {
  interface StoredValues {
    /** Contents of forms on pages that weren't closed by the user, by the page's URL */
    typed: Record<string, Fields>
  }
}

/** At most this many forms are saved. A form stays saved if the app was ended and its page isn't opened again. */
const MAX_FORMS = 20

/**
 * Saves what the user types into a form until the page is closed. If the system ends the app before, which happens on
 * phones with little memory while the camera is open, the form is restored when the page opens again. If the page fills
 * the form from the server, it must call the returned function afterwards to restore the user's input.
 */
export function persistFormUntilClosed(form: Fields): () => void {
  const { route, query } = inject(pageKey)!
  const address = `${route.path}?${new URLSearchParams(query as Record<string, string>)}`
  const otherForms = () => Object.entries(getItem('typed') ?? {}).filter(([savedAddress]) => savedAddress !== address)
  const saved = getItem('typed')?.[address] ?? {}
  const serialized = () => JSON.stringify(form)
  let initial = ''

  const removeSaved = () => setItem('typed', Object.fromEntries(otherForms()))
  function save() {
    if (serialized() === initial)
      removeSaved()
    else
      setItem('typed', Object.fromEntries([...otherForms().slice(1 - MAX_FORMS), [address, { ...form }]]))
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
