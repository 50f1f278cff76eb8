import type { Id } from '@/common/ids'
import type { ChatKey } from '@/data/types'
import { ref } from 'vue'
import { uniqueName } from '@/common/ids'
import { getMsgs } from '@/data/messages/history'
import { usePage } from '@/frame/page'
import { getItem, setItem } from '@/store/cache'
import { useUser } from '@/store/user'

declare module '@/store/cache' {
  interface StoredValues {
    /** Unsent texts by chat */
    [drafts: `${Id}_DRAFTS`]: Record<string, string>
    /** Texts that were sent but may not be stored as messages yet, by the message's `uuid` */
    [leaving: `${Id}_LEAVING`]: Record<string, { chat: string, text: string }>
  }
}

/** Short, because the app may be closed at any time */
const SAVE_DELAY_MS = 500

/** The `uuid`s of messages that are being stored right now */
const beingStored = new Set<string>()

/** Saves unsent text of a chat, and restores it when the chat is opened again. */
export function useDraft({ type, id }: ChatKey) {
  const user = useUser().user!.id
  const chat = `${type} ${id}`
  const drafts = () => getItem(`${user}_DRAFTS`) ?? {}
  const leaving = () => getItem(`${user}_LEAVING`) ?? {}
  let text = drafts()[chat] ?? ''

  function save() {
    const { [chat]: kept = '', ...others } = drafts()
    if (text !== kept)
      setItem(`${user}_DRAFTS`, text ? { ...others, [chat]: text } : others)
  }
  const page = usePage()
  page.onHide(save)

  let cancelSave = () => {}
  function write(now: string) {
    text = now
    cancelSave()
    // Clears the draft immediately once the text is sent, in case the app is closed now.
    if (text)
      cancelSave = page.after(SAVE_DELAY_MS, save)
    else
      save()
  }

  function removeLeaving(names: string[]) {
    setItem(`${user}_LEAVING`, Object.fromEntries(Object.entries(leaving()).filter(([name]) => !names.includes(name))))
    names.forEach(name => beingStored.delete(name))
  }

  /**
   * Stores a sent text as a message. The text is saved under the message's `uuid` until then: if the app is closed in
   * between, the next start checks whether the message exists, and otherwise restores the draft.
   */
  async function sendDraft(written: string, store: (uuid: string) => Promise<void>): Promise<void> {
    const uuid = uniqueName()
    beingStored.add(uuid)
    setItem(`${user}_LEAVING`, { ...leaving(), [uuid]: { chat, text: written } })
    try {
      await store(uuid)
    }
    catch (error) {
      // The page with the text field may be closed already.
      text = written + text
      save()
      throw error
    }
    finally {
      removeLeaving([uuid])
    }
  }

  const interrupted = Object.entries(leaving()).filter(([name, one]) => one.chat === chat && !beingStored.has(name))
  /** False until texts that an earlier run of the app was still sending are either found as messages or restored */
  const isRestored = ref(!interrupted.length)
  async function restoreInterrupted() {
    const names = interrupted.map(([name]) => name)
    const stored = new Set((await getMsgs({ uuid: { in: names } })).map(({ uuid }) => uuid))
    text = [...interrupted.filter(([name]) => !stored.has(name)).map(([, one]) => one.text), text].filter(Boolean).join('\n')
    save()
    removeLeaving(names)
  }
  if (!isRestored.value)
    restoreInterrupted().catch(error => console.error('draft', error)).finally(() => isRestored.value = true)

  /** The initial text of a text field */
  const draft = () => text
  return { draft, isRestored, write, sendDraft }
}
