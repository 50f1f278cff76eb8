/*
 * Checks `writeOnce` against a simulated server: merged taps, lost responses, refusals, questions
 * to the user and stored attempts. A test sends, waits until the request shows up in `requests`,
 * then answers it with a result or an error. Except in the last test there is no owner, so pending
 * writes share one list in memory; a different `what` for each test keeps them apart.
 */
import type { ServerAdapter, WriteOptions } from './write'
import { expect, it, vi } from 'vitest'
import { dialogs } from '@/frame/overlays'
import { back, openInitialPages } from '@/frame/stack/stack'
import { getItem, setItem } from '@/store/cache'
import { writeOnce } from './writeOnce'
import '@/data/testAccount'

const REFUSED = new Error('refused')
const LOST = new Error('lost')
const GONE = new Error('gone')

/** Creates a simulated server whose requests wait until the test answers them. */
function createServer(owner?: number) {
  const requests: { key?: string, answer: (result: object | Error) => void }[] = []
  const server: ServerAdapter<object> = {
    owner,
    success: { first: true },
    // Only this very object counts as a refusal. After any other error, such as `LOST`, the write
    // stays pending as an earlier attempt.
    isRefusal: error => error === REFUSED,
    createCancelledError: () => GONE,
    send: key => new Promise((resolve, reject) => requests.push({ key, answer: result => result instanceof Error ? reject(result) : resolve(result) })),
  }
  const send = (data: object, options: WriteOptions) => writeOnce({ url: '/refund', data, ...options }, server)
  return { requests, send }
}
/**
 * Turns a rejection into a value at once, so that a test can await it later without an unhandled
 * rejection.
 */
const settled = (sent: Promise<object>) => sent.catch((error: Error) => error)

it('joins an equal request in flight, and sends a changed one when that is answered', async () => {
  const { requests, send } = createServer()
  const first = [send({ sum: 1 }, { makes: 'payment' }), send({ sum: 1 }, { makes: 'payment' })]
  const changed = send({ sum: 2 }, { makes: 'payment' })
  await vi.waitFor(() => expect(requests).toHaveLength(1))
  requests[0].answer({ paid: 1 })
  expect(await Promise.all(first)).toEqual([{ paid: 1 }, { paid: 1 }])
  await vi.waitFor(() => expect(requests).toHaveLength(2))
  requests[1].answer({ paid: 2 })
  expect(await changed).toEqual({ paid: 2 })
})

it('sends as many gifts as there are taps', async () => {
  const { requests, send } = createServer()
  const makes = { what: 'gift', everyTapCounts: true }
  const taps = [send({ gift: 1 }, { makes }), send({ gift: 1 }, { makes })]
  // No waiting here: with `everyTapCounts`, `writeOnce` reaches `send` before its first `await`.
  expect(requests).toHaveLength(2)
  expect(requests[0].key).not.toBe(requests[1].key)
  requests.forEach(({ answer }) => answer({}))
  await Promise.all(taps)
})

it('tells the user that the first version was kept when a changed one is refused after a lost response', async () => {
  const { requests, send } = createServer()
  const options: WriteOptions = { makes: { what: 'refund', firstVersionKept: '刚才的申请已经提交' }, isDone: async () => true }
  const answerNext = async (count: number, result: object | Error) => {
    await vi.waitFor(() => expect(requests).toHaveLength(count))
    requests[count - 1].answer(result)
  }
  const lost = settled(send({ reason: '太大' }, options))
  await answerNext(1, LOST)
  expect(await lost).toBe(LOST)
  const changed = send({ reason: '太小' }, options)
  await answerNext(2, REFUSED)
  await vi.waitFor(() => expect(dialogs.map(({ content }) => content)).toEqual(['刚才的申请已经提交']))
  dialogs[0].close(true)
  expect(await changed).toEqual({ first: true })
  // The success above has removed the earlier attempts. With none left, `isDone` isn't called and
  // the refusal reaches the caller.
  const refused = settled(send({ reason: '太小' }, options))
  await answerNext(3, REFUSED)
  expect(await refused, 'no answer was lost before this one').toBe(REFUSED)
})

it('asks nothing on another page, and asks again on the next tap', async () => {
  openInitialPages('/pages/index/index')
  openInitialPages('/pages/member/account')
  const { requests, send } = createServer()
  let leaves = true
  const options: WriteOptions = { makes: { what: 'post', async findExisting() {
    leaves && back()
    // An empty object still counts as a found record. Without a `question` of its own, changed
    // content leads to the default one.
    return {}
  } } }
  const lost = settled(send({ text: '早' }, options))
  await vi.waitFor(() => requests[0].answer(LOST))
  await lost
  // The cancelled send leaves the lost attempt pending, which is why the next tap finds it and
  // asks.
  expect([await settled(send({ text: '晚' }, options)), dialogs.length]).toEqual([GONE, 0])
  leaves = false
  const next = send({ text: '晚' }, options)
  await vi.waitFor(() => expect(dialogs).toHaveLength(1))
  dialogs[0].close(false)
  // Declining sends nothing and returns `success` merged with the empty record.
  expect(await next).toEqual({ first: true })
})

it('takes up what an earlier version of the app has stored', async () => {
  // `content` must equal the hash of what `writeOnce` serialises for `{ sum: 1 }`; otherwise a new
  // key would be sent instead of `stored`. The foreign `by` marks the response as lost.
  setItem('7_begun', [{ what: 'payment', number: 'stored', content: '10sjk6g3zwqw4g', mark: '1ps9wxbi90v2v0', at: 1, by: 'an earlier run', page: '' }])
  const { requests, send } = createServer(7)
  const sent = send({ sum: 1 }, { makes: 'payment' })
  await vi.waitFor(() => expect(requests.map(({ key }) => key)).toEqual(['stored']))
  requests[0].answer({})
  await sent
  expect(getItem('7_begun')).toEqual([])
})
