import type { Forwarding } from './forward'
import type { Recipient } from '@/data/messages/recipients'
import { shallowReactive } from 'vue'
import { hint_text } from '@/frame/overlays'
import { usePage } from '@/frame/page'
import { useSubmit } from '@/frame/submit'

/** For a picker that was opened by its URL and so has nothing to forward: sending only shows a message. */
const createEmptyForwarding = (): Forwarding => ({
  chosen: shallowReactive(new Map<string, Recipient>()),
  async send() {
    hint_text('没有要转发的内容')
    return false
  },
})

/**
 * For the pages on which the user picks who receives a forwarded message: the recipients chosen so far, and the
 * function that sends. The pages share both, so the selection is kept from one to the next. Each page loads its own
 * list of possible recipients.
 */
export function useForwardRecipientPicker() {
  const page = usePage<Forwarding, boolean>()
  const forwarding = page.handover ?? createEmptyForwarding()
  const { is_load, submit } = useSubmit(forwarding.send, { close: () => page.returnResult(true) })
  return { page, forwarding, chosen: forwarding.chosen, busy: is_load, send: submit }
}
