import type { Pager } from '@/frame/pager'
import { toast } from '@/frame/overlays'

/** Listens to the scrolling of a paged list: says "到底啦~" once when the user arrives at its last row. */
export function useEndToast({ ended }: Pager<any>) {
  let isTold = false
  return ({ target }: Event): void => {
    const { scrollHeight, scrollTop, clientHeight } = target as HTMLElement
    const isAtEnd = ended.value && scrollTop > 0 && scrollHeight - scrollTop - clientHeight <= 1
    if (isAtEnd && !isTold)
      toast('到底啦~')
    isTold = isAtEnd
  }
}
