import { reactive, watch } from 'vue'

/**
 * `phase` is "starting" while the saved sign-in is being restored, "ready" when a user is signed in and the database is
 * open, "failed" if the database can't be opened, and "out" if nobody is signed in.
 */
export const sessionState = reactive({
  phase: 'starting' as 'starting' | 'ready' | 'failed' | 'out',
  /** Whether missed messages are being fetched, so that empty lists show that they are loading */
  isFetching: false,
})

/** Until `work` has finished, empty lists show that they are loading. */
export async function showListsAsLoadingDuring<T>(work: Promise<T>): Promise<T> {
  sessionState.isFetching = true
  return work.finally(() => sessionState.isFetching = false)
}

/** Resolves when a user is signed in and the database is open. */
export function waitUntilSessionReady(): Promise<void> {
  return new Promise((resolve) => {
    const stop = watch(() => sessionState.phase, (phase) => {
      if (phase !== 'ready')
        return
      resolve()
      queueMicrotask(() => stop())
    }, { immediate: true })
  })
}
