import type { Forwarding } from './forward'
import type { Recipient } from '@/data/messages/recipients'
import { shallowReactive } from 'vue'
import { hint_text } from '@/frame/overlays'
import { usePage } from '@/frame/page'
import { useSubmit } from '@/frame/submit'

/** Opened by its address, a picker has nothing to send. */
const withNothing = (): Forwarding => ({
  chosen: shallowReactive(new Map<string, Recipient>()),
  async send() {
    hint_text('没有要转发的内容')
    return false
  },
})

/** What the pages have in common on which recipients are ticked: the choice goes along from one to the next. */
export function useForwarding() {
  const page = usePage<Forwarding, boolean>()
  const forwarding = page.handover ?? withNothing()
  const { is_load, submit } = useSubmit(forwarding.send, { close: () => page.answer(true) })
  return { page, forwarding, chosen: forwarding.chosen, busy: is_load, send: submit }
}
