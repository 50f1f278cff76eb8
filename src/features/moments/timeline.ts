import type { MomentPosition, MomentRange, StoredMoment } from '@/data/moments'
import type { MomentPage, MomentPost } from '@/wire/moment'
import { watch } from 'vue'
import { getFzList as askTimeline, getOtherFz, getselfFz } from '@/api/moment'
import { sameId } from '@/common/ids'
import { getFzList, insertFzList } from '@/data/moments'
import { currentDatabase, database } from '@/db/currentDatabase'
import { usePager } from '@/frame/pager'

/** Page size while offline, the same as the server's */
const PAGE_SIZE = 20
/** Number of stored moments that are compared with a response */
const COMPARED_MOMENTS = 100

const isOlder = (one: MomentPosition, other: MomentPosition) => one.createTime < other.createTime || (one.createTime === other.createTime && one.id < other.id)

function fetchPage(uid: number | undefined, page: number): Promise<MomentPage> {
  if (uid === undefined)
    return askTimeline(page)
  return sameId(uid, database().userId) ? getselfFz(page) : getOtherFz(uid, page)
}

/** Returns the ids of stored moments that the server no longer has. Moments added during the request aren't affected. */
function findDeleted(known: StoredMoment[], moments: MomentPost[], complete: boolean, first: boolean, mine: number | undefined): number[] {
  const answered = new Set(moments.map(({ id }) => id))
  const [top, end] = [moments[0], moments.at(-1)]
  const covered = (mark: MomentPosition) => (first || !top || !isOlder(top, mark)) && (complete || (end && !isOlder(mark, end)))
  return known.filter(moment => !answered.has(moment.id) && moment.uid !== mine && covered(moment)).map(({ id }) => id)
}

/**
 * The moments of one author, or of everybody the user can see. Each response is stored, and the list displays ranges of
 * the stored moments, one per page, so it also works before the first response and offline.
 */
export function useTimeline(uid?: number) {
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
      const complete = pageNum >= countPage
      // The server may leave the user's own moments out of the common list, so they are never deleted here. After the
      // last page, all older stored moments are compared, too.
      const older = complete && stored.length === COMPARED_MOMENTS ? await getFzList({ ...range, after: stored.at(-1) }, -1, db) : []
      const before = [...stored, ...older]
      const gone = findDeleted(before, reply.data, complete, page === 0, uid === undefined ? db.userId : undefined)
      await insertFzList(reply.data, { stored: before, deleted: gone }, db)
      last = complete ? undefined : reply.data.at(-1)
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

  /** Shows the stored moments until the server has responded. */
  async function showStored() {
    const known = await getFzList({ uid }, PAGE_SIZE)
    if (known.length && !pages.items.value.length)
      pages.items.value = [{ uid, last: known.at(-1) }]
    await pages.restart()
  }
  watch(currentDatabase, db => db && showStored().catch(error => console.error('moments', error)), { immediate: true })
  return {
    ...pages,
    /** An empty list asks for more pages at once, which must wait until the database is open. */
    more: async () => {
      if (currentDatabase.value)
        await pages.loadMore()
    },
  }
}
