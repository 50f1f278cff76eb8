import type { ShallowRef } from 'vue'
import type { MessageRow } from '../types'
import { onNews } from '@/frame/news'
import { isSaid } from '../content/messageLines'
import { getMsg } from './history'

/** Lets go of what stands for a message once that is taken back or deleted: nobody reads it or answers to it any more. */
export function untilGone<Held extends object>(held: ShallowRef<Held | undefined>, rowOf: (held: Held) => MessageRow): void {
  onNews('updateMessageList', async ({ changed }) => {
    const now = held.value
    if (!now || !changed)
      return
    const { id, messageId } = rowOf(now)
    // The server may have numbered it meanwhile; one that is still being stored has no id of its own.
    const stored = await getMsg(id > 0 ? { id } : { messageId })
    if (held.value === now && !(stored && isSaid(stored)))
      held.value = undefined
  })
}
