import type { Id } from '@/common/ids'
import type { ChatReference } from '@/data/types'
import { ref } from 'vue'
import { createRandomId } from '@/common/ids'
import { findMessagesWhere } from '@/data/messages/history'
import { usePage } from '@/frame/page'
import { getItem, setItem } from '@/store/cache'
import { useUser } from '@/store/user'

declare module '@/store/cache' {
  interface StoredValues {
    /** Unsent texts by chat, which are restored when the chat is opened */
    [drafts: `${Id}_DRAFTS`]: Record<string, string>
    /** Texts that were sent but may not be stored as messages yet, by the message's `uuid` */
    [leaving: `${Id}_LEAVING`]: Record<string, { chat: string, text: string }>
  }
}

/** Delay between typing and saving the draft. It is short, because the app may be closed at any time. */
const SAVE_DELAY_MS = 500

/** The `uuid`s of messages that are being stored right now. Their texts must not be restored as drafts. */
const beingStored = new Set<string>()

/**
 * Saves the unsent text of a chat, and restores it when the chat is opened again. Several windows of a chat may be
 * open, for example after a search in it: they share the draft. `sendDraft` keeps a sent text until it is stored as a
 * message.
 */
export function useChatDraft({ type, id }: ChatReference) {
  const user = useUser().user!.id
  const chat = `${type} ${id}`
  const drafts = () => getItem(`${user}_DRAFTS`) ?? {}
  const textsBeingSent = () => getItem(`${user}_LEAVING`) ?? {}
  const savedText = () => drafts()[chat] ?? ''
  let text = savedText()
  /** The saved text that this window knows. If another one is saved now, it comes from another window. */
  let knownText = text
  let cancelSave = () => {}

  function save() {
    cancelSave()
    const { [chat]: _, ...others } = drafts()
    if (text !== savedText())
      setItem(`${user}_DRAFTS`, text ? { ...others, [chat]: text } : others)
    knownText = savedText()
  }
  const page = usePage()
  page.onHide(save)

  /** Counts how often another window has changed the draft, so that the text field appears anew with the saved text */
  const changesElsewhere = ref(0)
  page.onShow(() => {
    if (savedText() === knownText)
      return
    text = knownText = savedText()
    changesElsewhere.value++
  })

  function setDraft(newText: string) {
    text = newText
    cancelSave()
    // Saves an empty text immediately: if the app is closed now, a text that was just sent must not return as a draft.
    if (text)
      cancelSave = page.after(SAVE_DELAY_MS, save)
    else
      save()
  }

  function removeTextsBeingSent(uuids: string[]) {
    setItem(`${user}_LEAVING`, Object.fromEntries(Object.entries(textsBeingSent()).filter(([name]) => !uuids.includes(name))))
    uuids.forEach(name => beingStored.delete(name))
  }

  /**
   * Stores a sent text as a message. Until then, the text is saved under the message's `uuid`: if the app is closed in
   * between, opening the chat again checks whether the message exists, and otherwise restores the text as a draft.
   */
  async function sendDraft(sentText: string, storeMessage: (uuid: string) => Promise<void>): Promise<void> {
    const uuid = createRandomId()
    beingStored.add(uuid)
    setItem(`${user}_LEAVING`, { ...textsBeingSent(), [uuid]: { chat, text: sentText } })
    try {
      await storeMessage(uuid)
    }
    catch (error) {
      // The message couldn't be stored: puts its text back into the draft. Saves the draft at once, because the page
      // with the text field may be closed already.
      text = sentText + (text === knownText ? savedText() : text)
      save()
      throw error
    }
    finally {
      removeTextsBeingSent([uuid])
    }
  }

  const interrupted = Object.entries(textsBeingSent()).filter(([name, one]) => one.chat === chat && !beingStored.has(name))
  /**
   * False while checking texts that were being sent when the app was closed: each is either found as a message or
   * restored as a draft. The text field appears afterwards.
   */
  const isRestored = ref(!interrupted.length)
  async function restoreInterrupted() {
    const uuids = interrupted.map(([name]) => name)
    const stored = new Set((await findMessagesWhere({ uuid: { in: uuids } })).map(({ uuid }) => uuid))
    text = [...interrupted.filter(([name]) => !stored.has(name)).map(([, one]) => one.text), text].filter(Boolean).join('\n')
    save()
    removeTextsBeingSent(uuids)
  }
  if (!isRestored.value)
    restoreInterrupted().catch(error => console.error('draft', error)).finally(() => isRestored.value = true)

  /** Returns the current draft, for filling the text field when it appears. */
  const draft = () => text
  return { draft, isRestored, changesElsewhere, setDraft, sendDraft }
}
