import type { Ref, ShallowRef } from 'vue'
import { computed, onScopeDispose, shallowRef } from 'vue'
import { tellFailure } from './submit'

/** What stands where the answer will, or would */
export type WaitingFace = 'loading' | 'failed'

export interface LoadedOptions<T> {
  /** Known already: nothing is asked for before `again`. */
  given?: T
  /** The page says itself when it asks first, as with `onShow(again)`. */
  waits?: boolean
}

export interface Loaded<T> {
  value: ShallowRef<T | undefined>
  face: Ref<WaitingFace>
  /** Why it didn't come */
  failure: Ref<unknown>
  /** Asks once more. What stands there stays until the answer has come, and when none comes. */
  again: () => Promise<void>
  /** Asks about something else: what stands there goes. */
  anew: () => Promise<void>
}

/**
 * Something that a page asks for and shows: its `value`, and until that is there the `face` for `LoadFace`. An answer
 * that was overtaken by a later one, or comes after the page has gone, is dropped.
 */
export function useLoaded<T>(load: () => Promise<T>, { given, waits = false }: LoadedOptions<T> = {}): Loaded<T> {
  const value = shallowRef(given)
  const failure = shallowRef<unknown>()
  let [asked, taken] = [0, 0]

  async function again() {
    const own = ++asked
    failure.value = undefined
    try {
      const answer = await load()
      if (own <= taken)
        return
      taken = own
      value.value = answer
    }
    catch (error) {
      if (own !== asked || own <= taken)
        return
      failure.value = error
      tellFailure(error)
    }
  }

  onScopeDispose(() => taken = Infinity)
  if (given === undefined && !waits)
    again()

  return {
    value,
    face: computed(() => failure.value ? 'failed' : 'loading'),
    failure,
    again,
    anew() {
      taken = asked
      value.value = undefined
      return again()
    },
  }
}
