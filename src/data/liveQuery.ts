import type { ComputedRef, ShallowRef } from 'vue'
import type { Database } from '@/db/database'
import type { TableName } from '@/db/initTable'
import { computed, getCurrentScope, onScopeDispose, shallowRef, watch } from 'vue'
import { currentDatabase, hasFailedToOpen } from '@/db/currentDatabase'
import { onAnyTableChanged } from '@/db/tableChanges'
import { usePage } from '@/frame/page'
import { mergeQueuedRuns } from './mergeQueuedRuns'
import { includesContactTables, missingContacts } from './missingContacts'

const FRAME_MS = 16
/** Shortest time between two updates of a hidden page */
const HIDDEN_INTERVAL_MS = 1000

/** What a list or page shows: a loading indicator, an error, a hint that there is nothing, or its data */
export type LoadState = 'loading' | 'failed' | 'empty' | 'full'

/** Reads data. `hasNewerChange` returns whether the tables have changed meanwhile, so that another read will follow. */
export type Query<T> = (db: Database, hasNewerChange: () => boolean) => Promise<T>

export interface LiveQuery<T> {
  /** The result of the latest read; undefined before the first one and after signing out */
  data: Readonly<ShallowRef<T | undefined>>
  loadState: ComputedRef<LoadState>
  /** Reads again, after a failure or with new parameters; also fetches contacts that were never loaded. */
  reload: () => Promise<void>
  /** Reads at once if the tables have changed since the last read, instead of waiting for the interval. */
  flush: () => void
}

const isEmpty = (data: unknown) => data === undefined || data === null || (Array.isArray(data) && !data.length)

/**
 * Runs a query and repeats it whenever one of the tables changes, at most once per `interval`. Returns the latest
 * result as a ref. Stops with the calling component. Used for badges and stores; pages use `useLiveQuery`.
 */
export function startLiveQuery<T>(tables: readonly TableName[], read: Query<T>, interval = () => FRAME_MS): LiveQuery<T> {
  const data = shallowRef<T>()
  const state = shallowRef<'loading' | 'failed' | 'read'>('loading')
  let startedAt = 0
  let changed = false
  let stopped = false
  let timer: ReturnType<typeof setTimeout> | undefined

  const reload = mergeQueuedRuns(async () => {
    const db = currentDatabase.value
    if (!db || stopped)
      return
    startedAt = performance.now()
    changed = false
    try {
      const result = await read(db, () => changed)
      // Ignore results that arrive after signing out.
      if (db === currentDatabase.value) {
        data.value = result
        state.value = 'read'
      }
    }
    catch (error) {
      if (db !== currentDatabase.value)
        return
      console.error('store', tables.join(), error)
      state.value = 'failed'
    }
  })

  function flush() {
    clearTimeout(timer)
    timer = undefined
    if (changed)
      reload()
  }

  const stopListening = onAnyTableChanged((written) => {
    if (!tables.some(table => written.has(table)))
      return
    changed = true
    timer ??= setTimeout(flush, startedAt + interval() - performance.now())
  })
  const unwatch = watch(currentDatabase, () => {
    data.value = undefined
    state.value = 'loading'
    reload()
  }, { flush: 'sync' })

  if (getCurrentScope()) {
    onScopeDispose(() => {
      stopped = true
      clearTimeout(timer)
      stopListening()
      unwatch()
    })
  }
  reload()

  /** Returns the state of the contacts if they were never loaded: an empty list then counts as loading or failed. */
  const unloadedContacts = () => Array.isArray(data.value) && includesContactTables(tables) ? missingContacts.value : undefined

  return {
    data,
    loadState: computed(() => {
      if (!isEmpty(data.value))
        return 'full'
      if (state.value === 'failed' || hasFailedToOpen.value)
        return 'failed'
      if (state.value === 'read' && !unloadedContacts())
        return 'empty'
      return unloadedContacts()?.isLoading === false ? 'failed' : 'loading'
    }),
    async reload() {
      await unloadedContacts()?.fetch()
      await reload()
    },
    flush,
  }
}

/**
 * Runs a database query for a page and repeats it whenever one of the tables changes; less often while the page is
 * hidden.
 *
 *     const { data: groups, loadState, reload } = useLiveQuery(['Groups'], () => findGroups())
 */
export function useLiveQuery<T>(tables: readonly TableName[], read: Query<T>): LiveQuery<T> {
  const page = usePage()
  const query = startLiveQuery(tables, read, () => page.isVisible() ? FRAME_MS : HIDDEN_INTERVAL_MS)
  watch(page.isVisible, isVisible => isVisible && query.flush(), { flush: 'sync' })
  return query
}
