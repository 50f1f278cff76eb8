import type { Id } from '@/common/ids'
import type { ChatKey } from '@/data/types'
import { ref } from 'vue'
import { uniqueName } from '@/common/ids'
import { getMsgs } from '@/data/messages/history'
import { usePage } from '@/frame/page'
import { getItem, setItem } from '@/store/cache'
import { useUser } from '@/store/user'

declare module '@/store/cache' {
  interface Stored {
    /** What the user has written and not sent, by chat */
    [drafts: `${Id}_DRAFTS`]: Record<string, string>
    /** What has left the field and isn't known to be stored yet, by the name of the message that it becomes */
    [leaving: `${Id}_LEAVING`]: Record<string, { chat: string, text: string }>
  }
}

/** The app may end at any moment: a short pause is enough to keep what stands there. */
const PAUSE_MS = 500

/** Names of the messages that this run of the app is storing */
const underHand = new Set<string>()

/** Keeps what is written and not sent until the chat is opened again. */
export function useDraft({ type, id }: ChatKey) {
  const user = useUser().user!.id
  const chat = `${type} ${id}`
  const drafts = () => getItem(`${user}_DRAFTS`) ?? {}
  const leaving = () => getItem(`${user}_LEAVING`) ?? {}
  let text = drafts()[chat] ?? ''

  function keep() {
    const { [chat]: kept = '', ...others } = drafts()
    if (text !== kept)
      setItem(`${user}_DRAFTS`, text ? { ...others, [chat]: text } : others)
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

  function forget(names: string[]) {
    setItem(`${user}_LEAVING`, Object.fromEntries(Object.entries(leaving()).filter(([name]) => !names.includes(name))))
    names.forEach(name => underHand.delete(name))
  }

  /**
   * Stores a text that has left the field as the message with the name that it gets. The app may end in the middle:
   * whether there is such a message tells then what became of the text.
   */
  async function leave(written: string, store: (uuid: string) => Promise<void>): Promise<void> {
    const uuid = uniqueName()
    underHand.add(uuid)
    setItem(`${user}_LEAVING`, { ...leaving(), [uuid]: { chat, text: written } })
    try {
      await store(uuid)
    }
    catch (error) {
      // The field may have gone with its page.
      text = written + text
      keep()
      throw error
    }
    finally {
      forget([uuid])
    }
  }

  const cutOff = Object.entries(leaving()).filter(([name, one]) => one.chat === chat && !underHand.has(name))
  /** The field waits for what an earlier run of the app has left on the way to the store. */
  const isKnown = ref(!cutOff.length)
  async function takeBack() {
    const names = cutOff.map(([name]) => name)
    const stored = new Set((await getMsgs({ uuid: { in: names } })).map(({ uuid }) => uuid))
    text = [...cutOff.filter(([name]) => !stored.has(name)).map(([, one]) => one.text), text].filter(Boolean).join('\n')
    keep()
    forget(names)
  }
  if (!isKnown.value)
    takeBack().catch(error => console.error('draft', error)).finally(() => isKnown.value = true)

  /** For a field that comes, or comes back */
  const draft = () => text
  return { draft, isKnown, write, leave }
}
