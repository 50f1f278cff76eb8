import type { MomentPosition, MomentRange, StoredMoment } from '@/data/moments'
import type { MomentPage, MomentPost } from '@/wire/moment'
import { watch } from 'vue'
import { getFzList as askTimeline, getOtherFz, getselfFz } from '@/api/moment'
import { sameId } from '@/common/ids'
import { getFzList, insertFzList } from '@/data/moments'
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

  async function load({ pageNum }: { pageNum: number }) {
    const page = pageNum - 1
    const range: MomentRange = { uid, after: page ? rangeEnds[page - 1] : undefined }
    const db = database()
    const stored = await getFzList(range, COMPARED_MOMENTS, db)
    let last: MomentPosition | undefined
    let countPage: number
    try {
      const reply = await fetchPage(uid, page)
      countPage = reply.countPage
      const isLastPage = pageNum >= countPage
      // The server may leave the user's own moments out of the timeline of all authors, so they never count as deleted
      // there. The last page is compared with all older stored moments, not only with `COMPARED_MOMENTS`.
      const older = isLastPage && stored.length === COMPARED_MOMENTS ? await getFzList({ ...range, after: stored.at(-1) }, -1, db) : []
      const comparedMoments = [...stored, ...older]
      const deletedIds = findDeleted(comparedMoments, reply.data, isLastPage, page === 0, uid === undefined ? db.userId : undefined)
      await insertFzList(reply.data, { stored: comparedMoments, deleted: deletedIds }, db)
      last = isLastPage ? undefined : reply.data.at(-1)
    }
    catch (error) {
      if (!stored.length || db.closed)
        throw error
      last = stored[PAGE_SIZE - 1]
      countPage = last ? Infinity : pageNum
    }
    rangeEnds[page] = last && { createTime: last.createTime, id: last.id }
    return { content: [{ ...range, last: rangeEnds[page] }], totalElements: countPage }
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
