import type { ChatHeader } from '../window/header'
import type { ActionName } from './entries'
import type { MessageRow, MessageWithFile } from '@/data/types'
import { shallowRef } from 'vue'
import { provideSelection } from '@/components/chat/selection'
import { untilGone } from '@/data/messages/untilGone'
import { vibrateShort } from '@/platform/vibration'
import { useActions } from './actions'
import { entriesFor } from './entries'

interface Held {
  row: MessageWithFile
  bubble: Element
  entries: ActionName[]
}

/** What can be done with the messages of a window, and what lies open for it */
export function useActing(header: ChatHeader, cite: (row: MessageRow) => void) {
  const selection = provideSelection()
  const { act, ...rest } = useActions(header, selection, cite)
  const held = shallowRef<Held>()
  /** A text that is read alone on the screen */
  const read = shallowRef<MessageWithFile>()
  /** An own message whose readers are looked up */
  const sent = shallowRef<MessageRow>()
  untilGone(held, ({ row }) => row)
  untilGone(read, row => row)

  function hold(row: MessageWithFile, bubble: Element): boolean {
    const entries = entriesFor(row, { leads: header.leads.value, writes: header.writes.value && !header.muted.value })
    if (selection.isCheckMore.value || !entries.length)
      return false
    vibrateShort()
    held.value = { row, bubble, entries }
    return true
  }

  return { selection, act, ...rest, held, read, sent, hold }
}

export type Acting = ReturnType<typeof useActing>
