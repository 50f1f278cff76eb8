import type { Ref, ShallowRef } from 'vue'
import { computed, onScopeDispose, shallowRef } from 'vue'
import { ensureErrorShown } from './submit'

/** What the page displays as long as there is no value */
export type RequestState = 'loading' | 'failed'

interface RequestOptions<T> {
  /** The value if the page knows it already. Then nothing is requested until the page calls `reload`. */
  initial?: T
  /** Whether the page sends the first request itself, as with `onShow(reload)` */
  isManual?: boolean
}

export interface RequestResult<T> {
  value: ShallowRef<T | undefined>
  loadState: Ref<RequestState>
  /** The error of the last request; undefined while a request runs and after success */
  failure: Ref<unknown>
  /**
   * Requests the value again. The old value stays visible until the response arrives, and also if the request fails.
   */
  reload: () => Promise<void>
  /** Clears the value and requests a new one. */
  restart: () => Promise<void>
}

/**
 * Requests a value that a page displays, and shows errors. `loadState` says whether the request is running or has
 * failed. Outdated responses are ignored, and so are those that arrive after the page was closed.
 */
export function useRequest<T>(load: () => Promise<T>, { initial, isManual = false }: RequestOptions<T> = {}): RequestResult<T> {
  const value = shallowRef(initial)
  const failure = shallowRef<unknown>()
  let [lastRequestNumber, lastAppliedNumber] = [0, 0]

  async function reload() {
    const requestNumber = ++lastRequestNumber
    failure.value = undefined
    try {
      const answer = await load()
      if (requestNumber <= lastAppliedNumber)
        return
      lastAppliedNumber = requestNumber
      value.value = answer
    }
    catch (error) {
      if (requestNumber !== lastRequestNumber || requestNumber <= lastAppliedNumber)
        return
      failure.value = error
      ensureErrorShown(error)
    }
  }

  onScopeDispose(() => lastAppliedNumber = Infinity)
  if (initial === undefined && !isManual)
    reload()

  return {
    value,
    loadState: computed(() => failure.value ? 'failed' : 'loading'),
    failure,
    reload,
    restart() {
      lastAppliedNumber = lastRequestNumber
      value.value = undefined
      return reload()
    },
  }
}
