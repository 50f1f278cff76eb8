import type { InjectionKey, Ref } from 'vue'
import type { MessageKey } from '@/data/messages/messageKey'
import type { MessageWithFile } from '@/data/types'
import { inject, provide, ref, shallowReactive } from 'vue'
import { stableMessageKeyOf } from '@/data/messages/messageKey'
import { usePage } from '@/frame/page'

/** Messages selected for an action such as forwarding or deleting */
export interface MessageSelection {
  /** Whether selection mode is on, which shows checkboxes beside the messages */
  isCheckMore: Ref<boolean>
  selected: Map<MessageKey, MessageWithFile>
  toggle: (row: MessageWithFile) => void
  end: () => void
}

const selectionKey: InjectionKey<MessageSelection> = Symbol('selection')

/** The empty selection for pages on which messages can't be selected */
const noSelection: MessageSelection = { isCheckMore: ref(false), selected: new Map(), toggle() {}, end() {} }

export const useMessageSelection = (): MessageSelection => inject(selectionKey, noSelection)

export function provideMessageSelection(): MessageSelection {
  const isCheckMore = ref(false)
  const selectedMessages = shallowReactive(new Map<MessageKey, MessageWithFile>())

  function end() {
    isCheckMore.value = false
    selectedMessages.clear()
  }
  usePage().onBack(() => {
    const wasSelecting = isCheckMore.value
    end()
    return !wasSelecting
  })

  const selection: MessageSelection = {
    isCheckMore,
    selected: selectedMessages,
    toggle: row => selectedMessages.delete(stableMessageKeyOf(row)) || selectedMessages.set(stableMessageKeyOf(row), row),
    end,
  }
  provide(selectionKey, selection)
  return selection
}
