import { confirm } from './overlays'
import { usePage } from './page'

/**
 * A slip of the finger costs nobody what he has written: the step back asks first. What it answers lets the page go
 * without a question.
 */
export function keepWritten(isFilled: () => boolean): () => void {
  const page = usePage()
  let done = false
  page.onBack(() => {
    if (done || !isFilled())
      return true
    confirm('退出后，已编辑的内容不会保留', { confirmText: '退出', cancelText: '继续编辑', danger: true }).then((leaves) => {
      done = leaves
      if (leaves)
        page.close()
    })
    return false
  })
  return () => {
    done = true
  }
}
