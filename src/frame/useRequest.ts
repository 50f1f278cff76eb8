import type { Ref, ShallowRef } from 'vue'
import { computed, onScopeDispose, shallowRef } from 'vue'
import { showFailure } from './submit'

/** What is displayed until the response has arrived */
export type RequestState = 'loading' | 'failed'

export interface RequestOptions<T> {
  /** A known value; nothing is requested until `reload` is called. */
  initial?: T
  /** The page starts the first request itself, as with `onShow(reload)`. */
  isManual?: boolean
}

export interface RequestResult<T> {
  value: ShallowRef<T | undefined>
  loadState: Ref<RequestState>
  /** The error of the last request */
  failure: Ref<unknown>
  /** Requests the value again. The old one stays visible until the response has arrived, also if the request fails. */
  reload: () => Promise<void>
  /** Clears the value and requests a new one. */
  restart: () => Promise<void>
}

/**
 * Loads something that a page displays: its `value`, and until then the `loadState`. Responses that are outdated, or
 * arrive after the page was closed, are ignored.
 */
export function useRequest<T>(load: () => Promise<T>, { initial, isManual = false }: RequestOptions<T> = {}): RequestResult<T> {
  const value = shallowRef(initial)
  const failure = shallowRef<unknown>()
  let [started, latest] = [0, 0]

  async function reload() {
    const own = ++started
    failure.value = undefined
    try {
      const answer = await load()
      if (own <= latest)
        return
      latest = own
      value.value = answer
    }
    catch (error) {
      if (own !== started || own <= latest)
        return
      failure.value = error
      showFailure(error)
    }
  }

  onScopeDispose(() => latest = Infinity)
  if (initial === undefined && !isManual)
    reload()

  return {
    value,
    loadState: computed(() => failure.value ? 'failed' : 'loading'),
    failure,
    reload,
    restart() {
      latest = started
      value.value = undefined
      return reload()
    },
  }
}
