import { reactive, watch } from 'vue'

/** starting: the stored sign-in is being brought back; ready: the database is open; failed: it doesn't open */
export const state = reactive({
  phase: 'starting' as 'starting' | 'ready' | 'failed' | 'out',
})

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
