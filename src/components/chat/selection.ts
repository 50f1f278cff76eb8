import type { InjectionKey, Ref } from 'vue'
import type { MessageKey } from '@/data/messages/messageKey'
import type { MessageWithFile } from '@/data/types'
import { inject, provide, ref, shallowReactive } from 'vue'
import { keyOf } from '@/data/messages/messageKey'
import { usePage } from '@/frame/page'

/** Messages that are ticked to be acted on together */
export interface Selection {
  /** Ticks stand at the messages. */
  isCheckMore: Ref<boolean>
  ticked: Map<MessageKey, MessageWithFile>
  toggle: (row: MessageWithFile) => void
  end: () => void
}

const selectionKey: InjectionKey<Selection> = Symbol('selection')

/** Where nothing can be ticked */
const nothing: Selection = { isCheckMore: ref(false), ticked: new Map(), toggle() {}, end() {} }

export const useSelection = (): Selection => inject(selectionKey, nothing)

export function provideSelection(): Selection {
  const isCheckMore = ref(false)
  const ticked = shallowReactive(new Map<MessageKey, MessageWithFile>())

  function end() {
    isCheckMore.value = false
    ticked.clear()
  }
  usePage().onBack(() => {
    const open = isCheckMore.value
    end()
    return !open
  })

  const selection: Selection = {
    isCheckMore,
    ticked,
    toggle: row => ticked.delete(keyOf(row)) || ticked.set(keyOf(row), row),
    end,
  }
  provide(selectionKey, selection)
  return selection
}
