/*
 * Drives `usePager` with fake servers and compares the displayed rows and the flags after each
 * step. Some servers hold their answers back in an array, so that a test decides which response
 * comes first; others cut pages out of a list that changes between requests. Each pager is created
 * in an effect scope because it registers a cleanup there.
 */
import type { Pager, PageRequest } from './pager'
import { expect, it } from 'vitest'
import { effectScope } from 'vue'
import { usePager } from './pager'

const rows = (...ids: number[]) => ids.map(id => ({ id }))

it('ignores outdated responses and duplicates, and continues after a failed request', async () => {
  const waiting: { pageNum: number, answer: (items: { id: number }[]) => void, fail: () => void }[] = []
  const pager = effectScope().run(() => usePager<{ id: number }>(
    ({ pageNum }) => new Promise((answer, fail) => waiting.push({ pageNum, answer, fail: () => fail(new Error('no')) })),
    { pageSize: 2 },
  ))!

  const lost = pager.restart()
  waiting.pop()!.fail()
  await lost
  // The list is still empty, and only `restart` loads page 1, so this sends no request and leaves
  // `failed` set.
  await pager.loadMore()
  expect([pager.failed.value, waiting.length]).toEqual([true, 0])

  const early = pager.restart()
  const late = pager.restart()
  // The later restart is answered first. The answer to the earlier one then arrives with an
  // outdated restart count and is dropped.
  waiting[1].answer(rows(1, 2))
  waiting[0].answer(rows(8, 9))
  await Promise.all([early, late])
  expect(pager.items.value).toEqual(rows(1, 2))

  const failing = pager.loadMore()
  pager.loadMore()
  expect(waiting).toHaveLength(3)
  waiting[2].fail()
  await failing
  expect(pager.failed.value).toBe(true)

  // A failure doesn't advance the page number, so page 2 is asked for again. Its only row is known
  // already, and one row is fewer than the page size of 2, which ends the list.
  const again = pager.loadMore()
  expect(waiting[3].pageNum).toBe(2)
  waiting[3].answer(rows(2))
  await again
  expect(pager.items.value).toEqual(rows(1, 2))
  expect(pager.isComplete.value).toBe(true)
})

it('still loads the next page when the list is restarted in between', async () => {
  const asked: number[] = []
  const pager = effectScope().run(() => usePager<{ id: number }>(async ({ pageNum }) => {
    asked.push(pageNum)
    return rows(pageNum)
  }, { pageSize: 1 }))!
  await pager.restart()
  // The restart makes the response for page 2 outdated, but the wish for more rows survives: after
  // page 1 has arrived again, `restart` itself asks for page 2.
  await Promise.all([pager.loadMore(), pager.restart()])
  expect([asked, pager.items.value]).toEqual([[1, 2, 1, 2], rows(1, 2)])
})

it('keeps the total of the latest restart, whichever response comes last', async () => {
  const answers: ((page: { content: { id: number }[], totalElements: number }) => void)[] = []
  const pager = effectScope().run(() => usePager<{ id: number }>(() => new Promise(answer => answers.push(answer))))!
  const starts = [pager.restart(), pager.restart()]
  answers[1]({ content: rows(1), totalElements: 1 })
  answers[0]({ content: rows(8, 9), totalElements: 2 })
  await Promise.all(starts)
  expect([pager.total.value, pager.items.value]).toEqual([1, rows(1)])
})

it('stops at the server\'s total, and also if the total is wrong', async () => {
  // The pages overlap in row 2. Only distinct rows count towards the total, so the list is
  // complete at 3 rows, not at 4.
  const pages = [{ content: rows(1, 2), totalElements: 3 }, { content: rows(2, 3), totalElements: 3 }]
  const pager = effectScope().run(() => usePager<{ id: number }>(async ({ pageNum }) => pages[pageNum - 1] ?? { content: [], totalElements: 9 }))!
  await pager.restart()
  await pager.loadMore()
  expect([pager.items.value, pager.isComplete.value]).toEqual([rows(1, 2, 3), true])
  // Page 2 now comes back empty with a total of 9. The empty page has to end the list, as 2 rows
  // never reach that total.
  pages.pop()
  await pager.restart()
  await pager.loadMore()
  expect([pager.items.value, pager.isComplete.value]).toEqual([rows(1, 2), true])
})

it('stops when the server repeats its last page, but not when new rows have moved the others to the next page', async () => {
  let [there, requests] = [rows(1, 2, 3, 4, 5, 6), 0]
  const pager = effectScope().run(() => usePager<{ id: number }>(async ({ pageNum }) => {
    if (++requests > 9)
      throw new Error('too many requests')
    // Past the end, this server returns its last page again: with 6 rows, page 4 starts at index
    // 4, just like page 3.
    const start = Math.min(pageNum * 2, there.length) - 2
    return there.slice(start, start + 2)
  }, { pageSize: 2 }))!
  await pager.restart()
  there = [...rows(8, 9), ...there]
  // Page 2 now holds the known rows 1 and 2. One such page doesn't end the list, so the same call
  // goes on to page 3 and gets 3 and 4.
  await pager.loadMore()
  expect(pager.items.value).toEqual(rows(1, 2, 3, 4))
  await pager.loadMore()
  // Page 5 repeats rows 5 and 6, and page 6 does so once more; only this second identical page
  // completes the list.
  await pager.loadMore()
  expect([pager.items.value, pager.isComplete.value, pager.failed.value]).toEqual([rows(1, 2, 3, 4, 5, 6), true, false])
})

interface Row { id: number }

it.each<[how: string, leave: (pager: Pager<Row>, id: number) => void, shown: number[]]>([
  ['the pager', (pager, id) => pager.remove(pager.items.value.find(row => row.id === id)!), [3, 4, 7, 8, 9]],
  ['the page', (pager, id) => pager.items.value = pager.items.value.filter(row => row.id !== id), [3, 4, 7, 8, 9]],
  ['the server alone', (pager, id) => pager.setListed(id, false), [1, 2, 3, 4, 5, 6, 7, 8, 9]],
])('skips no rows after others were removed by %s', async (_, leave, shown) => {
  let there = rows(...Array.from({ length: 9 }, (_, at) => at + 1))
  const load = async ({ pageNum, pageSize }: PageRequest) => ({ content: there.slice((pageNum - 1) * pageSize, pageNum * pageSize), totalElements: there.length })
  const pager = effectScope().run(() => usePager<Row>(load, { pageSize: 3 }))!
  await pager.restart()
  await pager.loadMore()
  for (const gone of [1, 2, 5, 6]) {
    there = there.filter(({ id }) => id !== gone)
    leave(pager, gone)
  }
  // Page 3 would be next, but 4 of the 6 loaded rows have left the server's list. The pager goes
  // back ceil(4 / 3) = 2 pages to page 1, which now holds 3, 4 and 7; the second call gets 8 and
  // 9. Asking for page 3 of the remaining 5 rows would have returned nothing.
  await pager.loadMore()
  await pager.loadMore()
  expect([pager.items.value, pager.isComplete.value]).toEqual([rows(...shown), true])
})

it('treats a page without a list as empty', async () => {
  const pager = effectScope().run(() => usePager<{ id: number }>(async () => ({ totalElements: 0 })))!
  await pager.restart()
  expect([pager.failed.value, pager.empty.value]).toEqual([false, true])
})
