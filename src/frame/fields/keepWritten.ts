import { onScopeDispose } from 'vue'
import { confirm } from '../overlays'
import { usePage } from '../page'

/** Every page on which something may be written */
const pages = new Set<() => boolean>()
const mayForget = (until?: Promise<unknown>) => confirm('退出后，已编辑的内容不会保留', { confirmText: '退出', cancelText: '继续编辑', danger: true, until })

export const isAnythingWritten = (): boolean => [...pages].some(isWritten => isWritten())

/** For what takes the place of all pages: asks first when something is written on one of them. */
export const mayCloseAll = async (): Promise<boolean> => !isAnythingWritten() || mayForget()

/**
 * A slip of the finger costs nobody what he has written: the step back asks first. What it answers lets the page go
 * without a question.
 */
export function keepWritten(isFilled: () => boolean): () => void {
  const page = usePage()
  let done = false
  /** What was written has left, or its page: nobody need be asked about it any more. */
  let settle = () => {}
  const settled = new Promise<void>(resolve => settle = resolve)
  page.onUnload(settle)
  const isWritten = () => !done && isFilled()
  pages.add(isWritten)
  onScopeDispose(() => pages.delete(isWritten))
  page.onBack(() => {
    if (!isWritten())
      return true
    mayForget(settled).then((leaves) => {
      // The question may have gone because what was written has left.
      done ||= leaves
      if (leaves)
        page.close()
    })
    return false
  })
  return () => {
    done = true
    settle()
  }
}
