import type { ChatHeader } from '../window/header'
import type { ActionName } from './menuEntries'
import type { MessageRow, MessageWithFile } from '@/data/types'
import { shallowRef } from 'vue'
import { provideMessageSelection } from '@/components/chat/selection'
import { clearWhenRecalled } from '@/data/messages/clearWhenRecalled'
import { vibrateShort } from '@/platform/vibration'
import { useActionHandlers } from './actionHandlers'
import { menuEntriesFor } from './menuEntries'

interface OpenedMenu {
  row: MessageWithFile
  bubble: Element
  entries: ActionName[]
}

/** The actions for messages of a chat window: selection, menu, full-screen text and readers */
export function useMessageActions(header: ChatHeader, cite: (row: MessageRow) => void) {
  const selection = provideMessageSelection()
  const { act, ...rest } = useActionHandlers(header, selection, cite)
  const openedMenu = shallowRef<OpenedMenu>()
  /** The message whose text fills the screen */
  const openedText = shallowRef<MessageWithFile>()
  /** The own message whose readers are listed */
  const messageForReaders = shallowRef<MessageRow>()
  clearWhenRecalled(openedMenu, ({ row }) => row)
  clearWhenRecalled(openedText, row => row)

  function openMenu(row: MessageWithFile, bubble: Element): boolean {
    const entries = menuEntriesFor(row, { isManaging: header.isManaging.value, canWrite: header.canWrite.value && !header.muted.value })
    if (selection.isCheckMore.value || !entries.length)
      return false
    vibrateShort()
    openedMenu.value = { row, bubble, entries }
    return true
  }

  return { selection, act, ...rest, openedMenu, openedText, messageForReaders, openMenu }
}

export type MessageActions = ReturnType<typeof useMessageActions>
