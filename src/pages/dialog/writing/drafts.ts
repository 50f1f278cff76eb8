import type { Id } from '@/common/ids'
import type { ChatKey } from '@/data/types'
import { usePage } from '@/frame/page'
import { getItem, setItem } from '@/store/cache'
import { useUser } from '@/store/user'

declare module '@/store/cache' {
  interface Stored {
    /** What the user has written and not sent, by chat */
    [drafts: `${Id}_DRAFTS`]: Record<string, string>
  }
}

/** The app may end at any moment: a short pause is enough to keep what stands there. */
const PAUSE_MS = 500

/** Keeps what is written and not sent until the chat is opened again. */
export function useDraft({ type, id }: ChatKey) {
  const place = `${useUser().user!.id}_DRAFTS` as const
  const chat = `${type} ${id}`
  let text = getItem(place)?.[chat] ?? ''
  /** Texts that have left the field and aren't in the store yet */
  const leaving = new Set<{ text: string }>()

  function keep() {
    const { [chat]: kept = '', ...others } = getItem(place) ?? {}
    const written = [...Array.from(leaving, one => one.text), text].filter(Boolean).join('\n')
    if (written !== kept)
      setItem(place, written ? { ...others, [chat]: written } : others)
  }
  const page = usePage()
  page.onHide(keep)

  let wait = () => {}
  function write(now: string) {
    text = now
    wait()
    // What has been sent is no draft, even if the app ends now.
    if (text)
      wait = page.after(PAUSE_MS, keep)
    else
      keep()
  }
  /** A text stays a draft until it is stored as a message: the app may end between the two. Call the answer then. */
  function sending(text: string): () => void {
    const one = { text }
    leaving.add(one)
    keep()
    return () => leaving.delete(one) && keep()
  }

  /** For a field that comes, or comes back */
  const draft = () => text
  return { draft, write, sending }
}
