import { reactive, watch } from 'vue'

/** starting: restoring the saved sign-in; ready: the database is open; failed: it can't be opened; out: signed out */
export const sessionState = reactive({
  phase: 'starting' as 'starting' | 'ready' | 'failed' | 'out',
  /** Messages are being fetched, so empty lists should show that they are loading. */
  isFetching: false,
})

/** Lets empty lists show that they are loading until `work` has finished. */
export async function showAsFetching<T>(work: Promise<T>): Promise<T> {
  sessionState.isFetching = true
  return work.finally(() => sessionState.isFetching = false)
}

/** Resolves when a user is signed in and the database is open. */
export function waitUntilReady(): Promise<void> {
  return new Promise((resolve) => {
    const stop = watch(() => sessionState.phase, (phase) => {
      if (phase !== 'ready')
        return
      resolve()
      queueMicrotask(() => stop())
    }, { immediate: true })
  })
}
