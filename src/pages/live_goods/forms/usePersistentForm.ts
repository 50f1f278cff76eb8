import { confirmLeaving } from '@/frame/fields/confirmLeaving'
import { persistForm } from '@/frame/fields/persistForm'
import { useRequest } from '@/frame/useRequest'

/**
 * Manages a long form that is empty or filled with what `loadSaved` returns. Keeps the input over a restart of the app,
 * and asks before unsaved changes are lost, also if `hasOtherChanges` reports some outside the form.
 */
export function usePersistentForm<Fields extends object>(form: Fields, loadSaved?: () => Promise<Partial<Fields>>, hasOtherChanges = () => false) {
  const snapshot = () => JSON.stringify(form)
  let savedSnapshot = snapshot()
  const restoreInput = persistForm(form as Record<string, unknown>)
  const { value: isFilled, loadState, reload } = useRequest(async () => {
    Object.assign(form, await loadSaved!())
    savedSnapshot = snapshot()
    restoreInput()
    return true
  }, { initial: loadSaved ? undefined : true })
  const discardDraft = confirmLeaving(() => snapshot() !== savedSnapshot || hasOtherChanges())
  return { isFilled, loadState, reload, discardDraft }
}
