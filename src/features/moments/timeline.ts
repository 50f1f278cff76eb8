import type { Mark, StoredMoment, Stretch } from '@/data/moments'
import type { MomentPage, MomentPost } from '@/wire/moment'
import { watch } from 'vue'
import { getFzList as askTimeline, getOtherFz, getselfFz } from '@/api/moment'
import { sameId } from '@/common/ids'
import { getFzList, insertFzList } from '@/data/moments'
import { current, database } from '@/db/session'
import { usePager } from '@/frame/pager'

/** As many as the server gives at once, for whoever is offline */
const PAGE = 20
/** So much of the store is held against an answer. */
const KNOWN = 100

const isBehind = (one: Mark, other: Mark) => one.createTime < other.createTime || (one.createTime === other.createTime && one.id < other.id)

function ask(uid: number | undefined, page: number): Promise<MomentPage> {
  if (uid === undefined)
    return askTimeline(page)
  return sameId(uid, database().userId) ? getselfFz(page) : getOtherFz(uid, page)
}

/** What was known before the question and isn't in the answer is gone. What has come since the question stays. */
function goneSince(known: StoredMoment[], moments: MomentPost[], complete: boolean, first: boolean, mine: number | undefined): number[] {
  const answered = new Set(moments.map(({ id }) => id))
  const [top, end] = [moments[0], moments.at(-1)]
  const covered = (mark: Mark) => (first || !top || !isBehind(top, mark)) && (complete || (end && !isBehind(mark, end)))
  return known.filter(moment => !answered.has(moment.id) && moment.uid !== mine && covered(moment)).map(({ id }) => id)
}

/**
 * The moments of one author, or of everybody whom the user reads. The server fills the local store page by page, and the
 * list is made of stretches of that store, each as long as a page: so it stands before any request, and without a connection.
 */
export function useTimeline(uid?: number) {
  const ends: (Mark | undefined)[] = []

  async function load({ pageNum }: { pageNum: number }) {
    const page = pageNum - 1
    const stretch: Stretch = { uid, behind: page ? ends[page - 1] : undefined }
    const db = database()
    const known = await getFzList(stretch, KNOWN, db)
    let last: Mark | undefined
    let countPage: number
    try {
      const reply = await ask(uid, page)
      countPage = reply.countPage
      const complete = pageNum >= countPage
      // The server may leave the user's own moments out of the common list.
      // Behind the last page there is nothing, however much was known.
      const older = complete && known.length === KNOWN ? await getFzList({ ...stretch, behind: known.at(-1) }, -1, db) : []
      const before = [...known, ...older]
      const gone = goneSince(before, reply.data, complete, page === 0, uid === undefined ? db.userId : undefined)
      await insertFzList(reply.data, { known: before, gone }, db)
      last = complete ? undefined : reply.data.at(-1)
    }
    catch (error) {
      if (!known.length || db.closed)
        throw error
      last = known[PAGE - 1]
      countPage = last ? Infinity : pageNum
    }
    ends[page] = last && { createTime: last.createTime, id: last.id }
    return { content: [{ ...stretch, last: ends[page] }], totalElements: countPage }
  }

  const pages = usePager(load, { key: ({ behind }) => behind?.id ?? 0 })

  /** What was seen last time stands until the server has answered. */
  async function open() {
    const known = await getFzList({ uid }, PAGE)
    if (known.length && !pages.items.value.length)
      pages.items.value = [{ uid, last: known.at(-1) }]
    await pages.restart()
  }
  watch(current, db => db && open().catch(error => console.error('moments', error)), { immediate: true })
  return {
    ...pages,
    /** The end of an empty list is in sight before the store has opened. */
    more: async () => {
      if (current.value)
        await pages.more()
    },
  }
}
