import { reactive, watch } from 'vue'

/** starting: the stored sign-in is being brought back; ready: the database is open; failed: it doesn't open */
export const state = reactive({
  phase: 'starting' as 'starting' | 'ready' | 'failed' | 'out',
  /** The messages of a sign-in are on their way: what is empty now may fill in a moment. */
  fetching: false,
})

/** Shows places that messages would fill as loading, until they have come or can't. */
export async function whileFetching<T>(work: Promise<T>): Promise<T> {
  state.fetching = true
  return work.finally(() => state.fetching = false)
}

/** Resolves when a user is signed in and the database open; links and notices wait for it. */
export function whenReady(): Promise<void> {
  return new Promise((resolve) => {
    const stop = watch(() => state.phase, (phase) => {
      if (phase !== 'ready')
        return
      resolve()
      queueMicrotask(() => stop())
    }, { immediate: true })
  })
}
