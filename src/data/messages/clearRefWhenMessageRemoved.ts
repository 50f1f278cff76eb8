import type { ShallowRef } from 'vue'
import type { MessageRow } from '../types'
import { onAppEvent } from '@/frame/appEvents'
import { isShownAsNotice } from '../content/messageKinds'
import { getMsg } from './history'

/** Clears a ref, such as the message being quoted, when that message is recalled or deleted. */
export function clearRefWhenMessageRemoved<Held extends object>(selected: ShallowRef<Held | undefined>, rowOf: (held: Held) => MessageRow): void {
  onAppEvent('updateMessageList', async ({ changed }) => {
    const current = selected.value
    if (!current || !changed)
      return
    const { id, messageId } = rowOf(current)
    // Finds the message by its local id, because `messageId` changes on sending. Only a message that is still being
    // saved has no local id yet; that one is found by `messageId`.
    const stored = await getMsg(id > 0 ? { id } : { messageId })
    if (selected.value === current && (!stored || isShownAsNotice(stored)))
      selected.value = undefined
  })
}
