import type { MomentPosition, MomentRange, StoredMoment } from '@/data/moments'
import type { Pager } from '@/frame/pager'
import type { MomentPage, MomentPost } from '@/wire/moment'
import { watch } from 'vue'
import { getFzList as askTimeline, getOtherFz, getselfFz } from '@/api/moment'
import { sameId } from '@/common/ids'
import { countMissingMoments, getFzList, insertFzList } from '@/data/moments'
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

/**
 * The moments of one author, or of everybody whose moments the user can see. Each page from the server is stored. The
 * items of the list are ranges of stored moments, one per page, so it also works before the first response and offline.
 */
export function useTimelinePager(uid?: number) {
  const rangeEnds: (MomentPosition | undefined)[] = []
  /** The ids of the moments on each page, to notice which have been deleted since */
  const idsOfPages: number[][] = []

  async function loadPage(page: number): Promise<{ range: MomentRange, countPage: number }> {
    const range: MomentRange = { uid, after: page ? rangeEnds[page - 1] : undefined }
    const db = database()
    const stored = await getFzList(range, COMPARED_MOMENTS, db)
    let last: MomentPosition | undefined
    let countPage: number
    try {
      const reply = await fetchPage(uid, page)
      countPage = reply.countPage
      const isLastPage = page + 1 >= countPage
      // The server may leave the user's own moments out of the timeline of all authors, so they never count as deleted
      // there. The last page is compared with all older stored moments, not only with `COMPARED_MOMENTS`.
      const older = isLastPage && stored.length === COMPARED_MOMENTS ? await getFzList({ ...range, after: stored.at(-1) }, -1, db) : []
      const comparedMoments = [...stored, ...older]
      const deletedIds = findDeleted(comparedMoments, reply.data, isLastPage, page === 0, uid === undefined ? db.userId : undefined)
      await insertFzList(reply.data, { stored: comparedMoments, deleted: deletedIds }, db)
      last = isLastPage ? undefined : reply.data.at(-1)
      idsOfPages[page] = reply.data.map(({ id }) => id)
    }
    catch (error) {
      if (!stored.length || db.closed)
        throw error
      last = stored[PAGE_SIZE - 1]
      countPage = last ? Infinity : page + 1
      idsOfPages[page] = stored.slice(0, PAGE_SIZE).map(({ id }) => id)
    }
    rangeEnds[page] = last && { createTime: last.createTime, id: last.id }
    return { range: { ...range, last: rangeEnds[page] }, countPage }
  }

  const pages: Pager<MomentRange> = usePager<MomentRange>(async ({ pageNum }) => {
    const page = pageNum - 1
    // When moments have been deleted, the following ones move up to earlier pages, so these are loaded again first.
    const deletedCount = page && await countMissingMoments(idsOfPages.slice(0, page).flat())
    for (let earlier = Math.max(0, page - Math.ceil(deletedCount / PAGE_SIZE)); earlier < page; earlier++) {
      const { range } = await loadPage(earlier)
      pages.items.value = pages.items.value.map((item, at) => at === earlier ? range : item)
      if (!range.last)
        return { content: [], totalElements: 0 }
    }
    const { range, countPage } = await loadPage(page)
    return { content: [range], totalElements: countPage }
  }, { key: ({ after }) => after?.id ?? 0 })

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
