import type { ComputedRef, ShallowRef } from 'vue'
import type { Database } from '@/db/engine'
import type { TableName } from '@/db/initTable'
import { computed, getCurrentScope, onScopeDispose, shallowRef, watch } from 'vue'
import { cannotOpen, current } from '@/db/session'
import { onWritten } from '@/db/written'
import { usePage } from '@/frame/page'
import { shareRuns } from './shareRuns'

const FRAME_MS = 16

/** What a place shows: it is being read, can't be read, holds nothing, or something. */
export type Face = 'loading' | 'failed' | 'empty' | 'full'

export interface Stored<T> {
  /** Nothing until it has been read */
  data: Readonly<ShallowRef<T | undefined>>
  face: ComputedRef<Face>
  /** Reads once more: after a failure, or because what `read` asks for has changed. Resolves when that is over. */
  again: () => Promise<void>
  stop: () => void
}

const holdsNothing = (data: unknown) => data === undefined || data === null || (Array.isArray(data) && !data.length)

/**
 * Follows the signed-in user's database: reads as soon as it is open, and again after each change of these tables,
 * once a frame at most and never twice at the same time. It ends with the component that calls it.
 * For badges and stores, which nobody need look at; pages take `useStored`.
 */
export function followStored<T>(tables: readonly TableName[], read: (db: Database) => Promise<T>, mayRead = () => true): Stored<T> {
  const data = shallowRef<T>()
  const state = shallowRef<'loading' | 'failed' | 'read'>('loading')
  let begun = 0
  let timer: ReturnType<typeof setTimeout> | undefined
  let stopped = false

  const again = shareRuns(async () => {
    const db = current.value
    if (!db || stopped)
      return
    begun = performance.now()
    try {
      const answer = await read(db)
      // Whoever has signed out meanwhile leaves nothing behind.
      if (db === current.value) {
        data.value = answer
        state.value = 'read'
      }
    }
    catch (error) {
      if (db !== current.value)
        return
      console.error('store', tables.join(), error)
      state.value = 'failed'
    }
  })

  function soon() {
    timer ??= setTimeout(() => {
      timer = undefined
      again()
    }, begun + FRAME_MS - performance.now())
  }

  const unheard = onWritten(written => tables.some(table => written.has(table)) && mayRead() && soon())
  const unwatch = watch(current, () => {
    data.value = undefined
    state.value = 'loading'
    again()
  }, { flush: 'sync' })

  function stop() {
    stopped = true
    clearTimeout(timer)
    unheard()
    unwatch()
  }
  if (getCurrentScope())
    onScopeDispose(stop)
  again()

  return {
    data,
    face: computed(() => {
      if (!holdsNothing(data.value))
        return 'full'
      if (state.value === 'failed' || cannotOpen.value)
        return 'failed'
      return state.value === 'read' ? 'empty' : 'loading'
    }),
    again,
    stop,
  }
}

/**
 * What a page, or a part of one, shows of the local database. It is right by itself: whatever writes one of the tables
 * makes it read again. While another page lies above, that waits for the return.
 *
 *     const { data: groups, face, again } = useStored(['Groups'], () => findGroups())
 */
export function useStored<T>(tables: readonly TableName[], read: (db: Database) => Promise<T>): Stored<T> {
  const page = usePage()
  let late = false
  const stored = followStored(tables, (db) => {
    late = false
    return read(db)
  }, () => {
    late = !page.isSeen()
    return !late
  })
  watch(page.isSeen, seen => seen && late && stored.again(), { flush: 'sync' })
  return stored
}
