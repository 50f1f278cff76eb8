import type { MomentPosition, MomentRange, StoredMoment } from '@/data/moments'
import type { CountedPage, PageRequest } from '@/frame/pager'
import type { MomentPage, MomentPost } from '@/wire/moment'
import { watch } from 'vue'
import { getFzList as askTimeline, getOtherFz, getselfFz } from '@/api/moment'
import { sameId } from '@/common/ids'
import { findMomentIds, getFzList, insertFzList } from '@/data/moments'
import { currentDatabase, database } from '@/db/currentDatabase'
import { usePager } from '@/frame/pager'

/** Moments per page while offline; the server's pages have the same size. */
const PAGE_SIZE = 20
/** How many stored moments are compared with each page from the server, to find those that were deleted there */
const COMPARED_MOMENTS = 100

const isOlder = (position: MomentPosition, other: MomentPosition) => position.createTime < other.createTime || (position.createTime === other.createTime && position.id < other.id)

function fetchPage(uid: number | undefined, page: number): Promise<MomentPage> {
  if (uid === undefined)
    return askTimeline(page)
  return sameId(uid, database().userId) ? getselfFz(page) : getOtherFz(uid, page)
}

/**
 * Returns the ids of stored moments that were deleted on the server: those that are missing in its response though they
 * belong in its time range. Moments stored during the request aren't affected.
 */
function findDeleted(storedMoments: StoredMoment[], moments: MomentPost[], isLastPage: boolean, isFirstPage: boolean, ownUserId: number | undefined): number[] {
  const receivedIds = new Set(moments.map(({ id }) => id))
  const [newest, oldest] = [moments[0], moments.at(-1)]
  const isInReceivedRange = (position: MomentPosition) => (isFirstPage || !newest || !isOlder(newest, position)) && (isLastPage || (oldest && !isOlder(position, oldest)))
  return storedMoments.filter(moment => !receivedIds.has(moment.id) && moment.uid !== ownUserId && isInReceivedRange(moment)).map(({ id }) => id)
}

/** How far a list has been loaded */
interface Progress {
  /** The server's next page, counted from 0 */
  nextPage: number
  /** The oldest moment on the server's pages so far; undefined before the first one */
  received?: MomentPosition
  /** The ids of the moments down to `received`, to notice which have been removed since */
  receivedIds: number[]
  /** The oldest moment in the list: older than `received` if the list went on with stored moments while offline */
  end?: MomentPosition
}

const toPosition = ({ createTime, id }: MomentPosition): MomentPosition => ({ createTime, id })

/**
 * The moments of one author, or of everybody whose moments the user can see. Each page from the server is stored. The
 * items of the list are ranges of stored moments, so it also works before the first response and offline.
 */
export function useTimelinePager(uid?: number) {
  let progress: Progress

  async function load({ pageNum }: PageRequest): Promise<CountedPage<MomentRange>> {
    if (pageNum === 1)
      progress = { nextPage: 0, receivedIds: [] }
    // A response that was requested before a restart must not change the new progress.
    const ownProgress = progress
    const { nextPage, received, receivedIds, end } = ownProgress
    const db = database()
    const remainingIds = new Set(received ? await findMomentIds({ uid, last: received }, db) : [])
    const stored = await getFzList({ uid, after: received }, COMPARED_MOMENTS, db)
    try {
      // When moments have been removed, the following ones have moved up to earlier pages.
      let page = Math.max(0, nextPage - Math.ceil(receivedIds.filter(id => !remainingIds.has(id)).length / PAGE_SIZE))
      let isLastPage: boolean
      const fetched: MomentPost[] = []
      do {
        const { data, countPage } = await fetchPage(uid, page++)
        // Some servers repeat their last page, or send an empty one.
        isLastPage = page >= countPage || data.every(({ id }) => fetched.some(one => one.id === id))
        fetched.push(...data)
      } while (!isLastPage && (page <= nextPage || !fetched.some(moment => !end || isOlder(moment, end))))
      const moments = fetched.filter(moment => !received || isOlder(moment, received))
      // The server may leave the user's own moments out of the timeline of all authors, so they never count as deleted
      // there. The last page is compared with all older stored moments, not only with `COMPARED_MOMENTS`.
      const older = isLastPage && stored.length === COMPARED_MOMENTS ? await getFzList({ uid, after: stored.at(-1) }, -1, db) : []
      const comparedMoments = [...stored, ...older]
      const deletedIds = findDeleted(comparedMoments, fetched, isLastPage, !received, uid === undefined ? db.userId : undefined)
      await insertFzList(moments, { stored: comparedMoments, deleted: deletedIds }, db)
      const last = isLastPage ? undefined : toPosition(moments.at(-1)!)
      Object.assign(ownProgress, { nextPage: page, received: last, receivedIds: [...remainingIds, ...moments.map(({ id }) => id)], end: last })
      return { content: [{ uid, after: end, last }], totalElements: isLastPage ? 0 : Infinity }
    }
    catch (error) {
      // Goes on with stored moments. The next response fills in what is missing between them.
      const next = db.closed ? [] : await getFzList({ uid, after: end }, PAGE_SIZE, db)
      if (!next.length)
        throw error
      ownProgress.end = toPosition(next.at(-1)!)
      return { content: [{ uid, after: end, last: ownProgress.end }], totalElements: Infinity }
    }
  }

  const pages = usePager(load, { key: ({ after }) => after?.id ?? 0 })

  /** Shows the stored moments until the server's first page has arrived. */
  async function showStored() {
    const storedMoments = await getFzList({ uid }, PAGE_SIZE)
    if (storedMoments.length && !pages.items.value.length)
      pages.items.value = [{ uid, last: storedMoments.at(-1) }]
    await pages.restart()
  }
  watch(currentDatabase, db => db && showStored().catch(error => console.error('moments', error)), { immediate: true })
  return {
    ...pages,
    /**
     * Loads the next page. An empty list calls this at once, when the database may not be open yet: nothing is loaded
     * then.
     */
    more: async () => {
      if (currentDatabase.value)
        await pages.loadMore()
    },
  }
}
