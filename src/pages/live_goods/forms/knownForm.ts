import { keepTyped } from '@/frame/fields/keepTyped'
import { keepWritten } from '@/frame/fields/keepWritten'
import { useLoaded } from '@/frame/loaded'

/**
 * A long form, empty or filled with what the shop `knows`. It outlives a restart, and nobody loses by a step back what he
 * has changed on it, or `more` of the page.
 */
export function useKnownForm<Fields extends object>(form: Fields, knows?: () => Promise<Partial<Fields>>, more = () => false) {
  const now = () => JSON.stringify(form)
  let before = now()
  const retype = keepTyped(form as Record<string, unknown>)
  const { value: isFilled, face, again } = useLoaded(async () => {
    Object.assign(form, await knows!())
    before = now()
    retype()
    return true
  }, { given: knows ? undefined : true })
  const release = keepWritten(() => now() !== before || more())
  return { isFilled, face, again, release }
}
