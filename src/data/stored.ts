import type { ComputedRef, ShallowRef } from 'vue'
import type { Database } from '@/db/engine'
import type { TableName } from '@/db/initTable'
import { computed, getCurrentScope, onScopeDispose, shallowRef, watch } from 'vue'
import { cannotOpen, current } from '@/db/session'
import { onWritten } from '@/db/written'
import { usePage } from '@/frame/page'
import { missingLists, waitsForLists } from './missingLists'
import { shareRuns } from './shareRuns'

const FRAME_MS = 16
/** How long a hidden page may wait before it reads again */
const UNSEEN_MS = 1000

/** What a place shows: it is being read, can't be read, holds nothing, or something. */
export type Face = 'loading' | 'failed' | 'empty' | 'full'

/** Reads what is shown. `overtaken` tells that more has changed meanwhile: another reading follows this one. */
export type Read<T> = (db: Database, overtaken: () => boolean) => Promise<T>

export interface Stored<T> {
  /** Nothing until it has been read */
  data: Readonly<ShallowRef<T | undefined>>
  face: ComputedRef<Face>
  /** Reads once more: after a failure, or because what `read` asks for has changed. Resolves when that is over. */
  again: () => Promise<void>
  /** Reads now if there is something new. */
  hurry: () => void
}

const holdsNothing = (data: unknown) => data === undefined || data === null || (Array.isArray(data) && !data.length)

/**
 * Follows the signed-in user's database: reads as soon as it is open, and again after each change of these tables,
 * once in a while of `pace` at most and never twice at the same time. It ends with the component that calls it.
 * For badges and stores; pages take `useStored`.
 */
export function followStored<T>(tables: readonly TableName[], read: Read<T>, pace = () => FRAME_MS): Stored<T> {
  const data = shallowRef<T>()
  const state = shallowRef<'loading' | 'failed' | 'read'>('loading')
  let begun = 0
  let changed = false
  let stopped = false
  let timer: ReturnType<typeof setTimeout> | undefined

  const again = shareRuns(async () => {
    const db = current.value
    if (!db || stopped)
      return
    begun = performance.now()
    changed = false
    try {
      const answer = await read(db, () => changed)
      // After a sign-out the result is dropped.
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

  function hurry() {
    clearTimeout(timer)
    timer = undefined
    if (changed)
      again()
  }

  const unheard = onWritten((written) => {
    if (!tables.some(table => written.has(table)))
      return
    changed = true
    timer ??= setTimeout(hurry, begun + pace() - performance.now())
  })
  const unwatch = watch(current, () => {
    data.value = undefined
    state.value = 'loading'
    again()
  }, { flush: 'sync' })

  if (getCurrentScope()) {
    onScopeDispose(() => {
      stopped = true
      clearTimeout(timer)
      unheard()
      unwatch()
    })
  }
  again()

  /** Nothing else is known of a list that never came. */
  const missing = () => Array.isArray(data.value) && waitsForLists(tables) ? missingLists.value : undefined

  return {
    data,
    face: computed(() => {
      if (!holdsNothing(data.value))
        return 'full'
      if (state.value === 'failed' || cannotOpen.value)
        return 'failed'
      if (state.value === 'read' && !missing())
        return 'empty'
      return missing()?.isComing === false ? 'failed' : 'loading'
    }),
    async again() {
      await missing()?.fetch()
      await again()
    },
    hurry,
  }
}

/**
 * What a page, or a part of one, shows of the local database. It is right by itself: whatever writes one of the tables
 * makes it read again. While another page hides it, it takes its time; when it comes to light it is right at once.
 *
 *     const { data: groups, face, again } = useStored(['Groups'], () => findGroups())
 */
export function useStored<T>(tables: readonly TableName[], read: Read<T>): Stored<T> {
  const page = usePage()
  const stored = followStored(tables, read, () => page.isSeen() ? FRAME_MS : UNSEEN_MS)
  watch(page.isSeen, seen => seen && stored.hurry(), { flush: 'sync' })
  return stored
}
