import type { ChatPeerAndRights } from '../window/chatPeerAndRights'
import type { ActionName } from './menuEntries'
import type { MessageRow, MessageWithFile } from '@/data/types'
import { shallowRef } from 'vue'
import { provideMessageSelection } from '@/components/chat/selection'
import { clearRefWhenMessageRemoved } from '@/data/messages/clearRefWhenMessageRemoved'
import { vibrateShort } from '@/platform/vibration'
import { useMessageActionHandlers } from './actionHandlers'
import { menuEntriesFor } from './menuEntries'

interface OpenedMenu {
  row: MessageWithFile
  bubble: Element
  entries: ActionName[]
}

/**
 * The message actions of a chat window, and what they have open: the selection, the menu, a full-screen text, the list
 * of readers
 */
export function useMessageActions(peerAndRights: ChatPeerAndRights, cite: (row: MessageRow) => void) {
  const selection = provideMessageSelection()
  const { act, ...rest } = useMessageActionHandlers(peerAndRights, selection, cite)
  const openedMenu = shallowRef<OpenedMenu>()
  /** The message whose text is displayed on the full screen */
  const openedText = shallowRef<MessageWithFile>()
  /** The user's group message whose readers are listed */
  const messageForReaders = shallowRef<MessageRow>()
  clearRefWhenMessageRemoved(openedMenu, ({ row }) => row)
  clearRefWhenMessageRemoved(openedText, row => row)

  function openMenu(row: MessageWithFile, bubble: Element): boolean {
    const entries = menuEntriesFor(row, { isManaging: peerAndRights.isManaging.value, canWrite: peerAndRights.canWrite.value && !peerAndRights.muted.value })
    if (selection.isCheckMore.value || !entries.length)
      return false
    vibrateShort()
    openedMenu.value = { row, bubble, entries }
    return true
  }

  return { selection, act, ...rest, openedMenu, openedText, messageForReaders, openMenu }
}

export type MessageActions = ReturnType<typeof useMessageActions>
