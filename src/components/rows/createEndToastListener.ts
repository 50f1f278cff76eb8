import type { Pager } from '@/frame/pager'
import { toast } from '@/frame/overlays'

/** Returns a scroll listener for a paged list, which shows "到底啦~" once when the user reaches the end. */
export function createEndToastListener({ isComplete }: Pager<any>) {
  let wasAtEnd = false
  return ({ target }: Event): void => {
    const { scrollHeight, scrollTop, clientHeight } = target as HTMLElement
    const isAtEnd = isComplete.value && scrollTop > 0 && scrollHeight - scrollTop - clientHeight <= 1
    if (isAtEnd && !wasAtEnd)
      toast('到底啦~')
    wasAtEnd = isAtEnd
  }
}
