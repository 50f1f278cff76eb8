/*
 * Checks when a live query reads again and when it must not, using the database of a freshly
 * signed-in test account. Each test gets its own account id and effect scope, and queries started
 * inside that scope keep listening until `afterEach` stops it. Tests write through `join`, wait
 * for the refs to follow, and count calls of a mocked `read` to prove that no extra read took
 * place.
 */
import type { Database } from '@/db/database'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createApp, effectScope, h } from 'vue'
import { GroupTable } from '@/db/contactTables'
import { database, terminate } from '@/db/currentDatabase'
import { insert } from '@/db/queries'
import { pageKey } from '@/frame/page'
import { back, navigate, pages } from '@/frame/stack/stack'
import { startLiveQuery, useLiveQuery } from './liveQuery'
import { findGroups } from './people/groups'
import { signInForTest } from './testAccount'

let me = 5000
let scope = effectScope()
beforeEach(() => {
  scope = effectScope()
  return signInForTest(++me, '李雷')
})
afterEach(() => scope.stop())

const join = (id: number, name: string) => insert(GroupTable, [{ id, name, uid: 1, disturb: 0, remove: 0 }])
const wait = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))

/** Calls a composable within a page of its own. */
function onPage<T>(use: () => T): T {
  navigate('reLaunch', '/pages/index/index')
  const app = createApp({ render: () => h('i') })
  app.provide(pageKey, pages[0])
  // `runWithContext` lets the composable inject the page without a mounted component, and the
  // surrounding scope makes its cleanup run on `scope.stop()`.
  return scope.run(() => app.runWithContext(use))!
}

it('updates when the table is written', async () => {
  const { data, loadState } = onPage(() => useLiveQuery(['Groups'], () => findGroups()))
  expect(loadState.value).toBe('loading')
  await vi.waitUntil(() => loadState.value === 'empty')
  await join(1, '羽毛球')
  await vi.waitUntil(() => loadState.value === 'full')
  await database().run(`UPDATE Groups SET name = '网球'`)
  await vi.waitUntil(() => data.value![0].name === '网球')
})

it('merges frequent changes into a few reads, including the last', async () => {
  let running = 0
  const seen: number[] = []
  scope.run(() => startLiveQuery(['Groups'], async () => {
    // Reads must not overlap. The live query catches a failure here and only logs it, so it would
    // not fail the test directly.
    expect(++running).toBe(1)
    const groups = await findGroups()
    // Longer than the 16 ms between updates, so that writes arrive during a read and have to share
    // the following one.
    await wait(30)
    running--
    seen.push(groups.length)
  }))
  for (let id = 1; id <= 100; id++)
    await join(id, '群')
  await vi.waitUntil(() => seen.includes(100))
  await wait(100)
  expect(seen.at(-1)).toBe(100)
  expect(seen.length).toBeLessThan(20)
})

it('updates less often while hidden, and at once when shown again', async () => {
  const read = vi.fn(() => findGroups())
  const { data } = onPage(() => useLiveQuery(['Groups'], read))
  await vi.waitUntil(() => data.value)
  navigate('navigateTo', '/pages/friend/news')
  await join(1, '羽毛球')
  // A visible page would have read again after 16 ms; a hidden one waits until 1000 ms after its
  // last read began.
  await wait(50)
  expect(read).toHaveBeenCalledTimes(1)
  back()
  // The timeout is shorter than the hidden interval, so only the flush on becoming visible can
  // pass this.
  await vi.waitUntil(() => data.value!.length === 1, { timeout: 500, interval: 5 })

  // The page `user_notes` is transparent, so the page below it stays visible and must update at once.
  navigate('navigateTo', '/pages/member/user_notes')
  await join(2, '网球')
  await vi.waitUntil(() => data.value!.length === 2)
  back()
  await wait(50)
  // One read at the start, one on returning and one for the second group; the last `back()` adds
  // none, because nothing had changed since.
  expect(read).toHaveBeenCalledTimes(3)
})

it('reports a failed read and can retry', async () => {
  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  const read = vi.fn<(db: Database) => Promise<number[]>>().mockRejectedValueOnce(new Error('The disk is gone')).mockResolvedValue([1])
  const { loadState, reload } = onPage(() => useLiveQuery(['Groups'], read))
  await vi.waitUntil(() => loadState.value === 'failed')
  await reload()
  expect(loadState.value).toBe('full')
})

it('drops the data on sign-out and stops with its page', async () => {
  const answers: ((names: string[]) => void)[] = []
  const read = vi.fn(() => new Promise<string[]>(resolve => answers.push(resolve)))
  const { data, loadState } = onPage(() => useLiveQuery(['Groups'], read))
  await terminate()
  // Answers the read that began before sign-out. Its database is no longer the current one, so the
  // result must be dropped.
  answers[0](['给第一个'])
  await wait(0)
  expect([data.value, loadState.value]).toEqual([undefined, 'loading'])

  await signInForTest(++me, '另一个')
  await vi.waitUntil(() => answers[1])
  answers[1](['给第二个'])
  await vi.waitUntil(() => data.value)
  expect(data.value).toEqual(['给第二个'])

  scope.stop()
  await join(1, '羽毛球')
  await wait(50)
  expect(read).toHaveBeenCalledTimes(2)
})
