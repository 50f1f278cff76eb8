import type { ShallowRef } from 'vue'
import type { Call } from './call'
import { shallowRef, watch } from 'vue'
import { confirm } from '@/frame/overlays'
import { usePage } from '@/frame/page'
import { currentCall } from './currentCall'

/**
 * Connects a page with the current call, which it displays: the page closes when the call ends, and closing the page
 * ends the call. If the current call doesn't match `isMine`, the page closes at once. If another matching call replaces
 * the current one, the page displays that call.
 */
export function useCallTiedToPage<Kind extends Call>(isMine: (call: Call | undefined) => call is Kind): Readonly<ShallowRef<Kind | undefined>> {
  const page = usePage()
  const call = shallowRef<Kind>()
  const updateCall = () => {
    if (isMine(currentCall.value))
      call.value = currentCall.value
    // A covered page stays open: when it's shown again, the same people may have started another call.
    else if (page.isTop())
      page.close()
  }
  watch(currentCall, updateCall)
  page.onShow(updateCall)
  page.onUnload(() => call.value?.leave())
  if (isMine(currentCall.value))
    call.value = currentCall.value
  return call
}

/**
 * Asks whether to end the call, because the button is easily touched by accident, and ends it if the user agrees.
 */
export async function confirmAndEndCall(call: Call): Promise<void> {
  if (await confirm('确定要结束通话吗？', { confirmText: '结束', danger: true }))
    call.leave()
}
