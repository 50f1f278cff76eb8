import type { Forwarding } from './forward'
import type { Recipient } from '@/data/messages/recipients'
import { shallowReactive } from 'vue'
import { hint_text } from '@/frame/overlays'
import { usePage } from '@/frame/page'
import { useSubmit } from '@/frame/submit'

/** Used when the picker is opened by its URL, without anything to forward */
const createEmptyForwarding = (): Forwarding => ({
  chosen: shallowReactive(new Map<string, Recipient>()),
  async send() {
    hint_text('没有要转发的内容')
    return false
  },
})

/** State shared by the pages on which recipients are picked, so that the selection follows from one to the next */
export function useForwarding() {
  const page = usePage<Forwarding, boolean>()
  const forwarding = page.handover ?? createEmptyForwarding()
  const { is_load, submit } = useSubmit(forwarding.send, { close: () => page.returnResult(true) })
  return { page, forwarding, chosen: forwarding.chosen, busy: is_load, send: submit }
}
