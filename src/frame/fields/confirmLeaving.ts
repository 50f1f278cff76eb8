import { onScopeDispose } from 'vue'
import { confirm } from '../overlays'
import { usePage } from '../page'

/** Functions that return whether a page has unsaved input */
const unsavedChecks = new Set<() => boolean>()
const confirmDiscarding = (until?: Promise<unknown>) => confirm('退出后，已编辑的内容不会保留', { confirmText: '退出', cancelText: '继续编辑', danger: true, until })

export const hasUnsavedInput = (): boolean => [...unsavedChecks].some(isWritten => isWritten())

/** Asks before all pages are closed if any has unsaved input. Returns whether they may be closed. */
export const confirmClosingAllPages = async (): Promise<boolean> => !hasUnsavedInput() || confirmDiscarding()

/** Asks before closing a page with unsaved input. Returns a function that turns this off, to be called after submitting. */
export function confirmLeaving(isFilled: () => boolean): () => void {
  const page = usePage()
  let done = false
  /** Closes the question when the input was submitted or the page was closed. */
  let closeQuestion = () => {}
  const isObsolete = new Promise<void>(resolve => closeQuestion = resolve)
  page.onUnload(closeQuestion)
  const isUnsaved = () => !done && isFilled()
  unsavedChecks.add(isUnsaved)
  onScopeDispose(() => unsavedChecks.delete(isUnsaved))
  page.onBack(() => {
    if (!isUnsaved())
      return true
    confirmDiscarding(isObsolete).then((isConfirmed) => {
      // The question may have closed because the input was submitted.
      done ||= isConfirmed
      if (isConfirmed)
        page.close()
    })
    return false
  })
  return () => {
    done = true
    closeQuestion()
  }
}
