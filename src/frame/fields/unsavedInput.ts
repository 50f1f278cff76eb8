import { onScopeDispose } from 'vue'
import { confirm } from '../overlays'
import { usePage } from '../page'

/** One function for each open page that uses `guardUnsavedInput`; returns whether that page has unsaved input */
const unsavedChecks = new Set<() => boolean>()
const confirmDiscarding = (until?: Promise<unknown>) => confirm('退出后，已编辑的内容不会保留', { confirmText: '退出', cancelText: '继续编辑', danger: true, until })

export const isAnyInputUnsaved = (): boolean => [...unsavedChecks].some(isUnsaved => isUnsaved())

/** If any open page has unsaved input, asks whether to discard it. Returns whether all pages may be closed. */
export const confirmIfAnyInputUnsaved = async (): Promise<boolean> => !isAnyInputUnsaved() || confirmDiscarding()

/**
 * Asks for confirmation when the user goes back from a page with unsaved input. Returns a function that turns this off,
 * to be called after submitting.
 */
export function guardUnsavedInput(isFilled: () => boolean): () => void {
  const page = usePage()
  let done = false
  /** Closes the question about discarding the input, which is obsolete once the input is submitted. */
  let closeQuestion = () => {}
  const isObsolete = new Promise<void>(resolve => closeQuestion = resolve)
  const isUnsaved = () => !done && isFilled()
  unsavedChecks.add(isUnsaved)
  onScopeDispose(() => unsavedChecks.delete(isUnsaved))
  page.onBack(() => {
    if (!isUnsaved())
      return true
    confirmDiscarding(isObsolete).then((isConfirmed) => {
      // Submitting the input sets `done` and closes this question as if cancelled. `done` must stay true then, or the
      // page would ask again when the user leaves.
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
