import type { ShallowRef } from 'vue'
import type { Call } from './call'
import { shallowRef, watch } from 'vue'
import { confirm, dropQuestions } from '@/frame/overlays'
import { usePage } from '@/frame/page'
import { present } from './present'

/**
 * The call that a page shows. The page closes with it, and the call with the page; opened without one it closes at once.
 * A new call of the same people takes the place of the old one.
 */
export function useCallOf<Kind extends Call>(isMine: (call: Call | undefined) => call is Kind): Readonly<ShallowRef<Kind | undefined>> {
  const page = usePage()
  const call = shallowRef<Kind>()
  const follow = () => {
    if (isMine(present.value))
      call.value = present.value
    // Covered, it looks again when it shows: the same people may be called anew by then.
    else if (page.isTop())
      page.close()
  }
  watch(present, follow)
  page.onShow(follow)
  page.onUnload(() => {
    call.value?.leave()
    dropQuestions()
  })
  if (isMine(present.value))
    call.value = present.value
  return call
}

/** A slip of the finger ends no talk. */
export async function endAfterAsking(end: () => void): Promise<void> {
  if (await confirm('确定要结束通话吗？', { confirmText: '结束', danger: true }))
    end()
}
