import { persistFormUntilClosed } from '@/frame/fields/persistFormUntilClosed'
import { guardUnsavedInput } from '@/frame/fields/unsavedInput'
import { useRequest } from '@/frame/useRequest'

/**
 * Manages a form whose input must not get lost: keeps it over a restart of the app, and asks before the user leaves
 * with unsaved changes, also if `hasOtherChanges` reports some outside the form. `loadSaved` loads the saved values to
 * edit; without it, the form starts empty.
 */
export function useProtectedForm<Fields extends object>(form: Fields, loadSaved?: () => Promise<Partial<Fields>>, hasOtherChanges = () => false) {
  const snapshot = () => JSON.stringify(form)
  let savedSnapshot = snapshot()
  const restoreInput = persistFormUntilClosed(form as Record<string, unknown>)
  const { value: isFilled, loadState, reload } = useRequest(async () => {
    Object.assign(form, await loadSaved!())
    savedSnapshot = snapshot()
    restoreInput()
    return true
  }, { initial: loadSaved ? undefined : true })
  const discardDraft = guardUnsavedInput(() => snapshot() !== savedSnapshot || hasOtherChanges())
  return { isFilled, loadState, reload, discardDraft }
}
