import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { flag, id, list, maybe, number, record, text } from '@/common/read'
import { overlays } from '@/frame/overlays'
import { ajax, ApiError, isRefusal, isUnanswered, refusedWith } from './client'
import '@/data/testAccount'

setActivePinia(createPinia())

const answer = (text: string, status = 200) => vi.stubGlobal('fetch', async () => new Response(text, { status }))

async function outcome(work: () => Promise<unknown>): Promise<unknown> {
  overlays.hint = { show: false, text: '', type: 'failed' }
  try {
    return await work()
  }
  catch (error) {
    return error instanceof ApiError ? `refused: ${overlays.hint.text}` : error
  }
}

const ask = (mayBeEmpty = false) => async () => (await ajax<{ name: string }>({ url: 'http://localhost/user', mayBeEmpty: mayBeEmpty as true })).data

it.each([
  ['{"code":200,"data":{"name":"林夏"}}', 200, { name: '林夏' }, { name: '林夏' }],
  ['{"code":200,"data":null}', 200, 'refused: 系统维护中...', undefined],
  ['', 200, 'refused: 系统维护中...', undefined],
  ['{"code":500}', 200, 'refused: 系统维护中...', 'refused: 系统维护中...'],
  ['{"code":500,"message":"忙"}', 200, 'refused: 忙', 'refused: 忙'],
  ['<!doctype html><p>Welcome</p>', 200, 'refused: 系统维护中...', 'refused: 系统维护中...'],
  ['<p>Bad Gateway</p>', 502, 'refused: 系统维护中...', 'refused: 系统维护中...'],
])('takes %s for what it is', async (text, status, promised, optional) => {
  answer(text, status)
  expect(await outcome(ask())).toEqual(promised)
  expect(await outcome(ask(true))).toEqual(optional)
})

it.each([
  ['<h1>Not Found</h1>', 404, 'unanswered'],
  ['<h1>Internal Server Error</h1>', 500, 'unanswered'],
  ['<h1>Unknown Error</h1>', 520, 'unanswered'],
  ['{"message":"upstream timed out"}', 500, 'unanswered'],
  ['', 500, 'unanswered'],
  ['{"code":"404","message":"没有这个用户"}', 404, 'refused'],
  ['{"code":500}', 502, 'refused'],
])('tells the server from who stands before it: %s with %i', async (text, status, meant) => {
  answer(text, status)
  const error = await ajax({ url: 'http://localhost/user', quiet: true }).catch(error => error)
  expect([isRefusal(error), isUnanswered(error)]).toEqual([meant === 'refused', meant === 'unanswered'])
  expect(refusedWith(error, status)).toBe(text.includes('"404"'))
})

it('reads the same in whatever way a server writes it', async () => {
  const member = record({ id, state: number, name: text, alias: maybe(text), isVip: flag })
  const members = async () => (await ajax({ url: 'http://localhost/list', reads: list(member) })).data
  answer('{"code":"200","data":[{"id":"7","state":"1","name":12,"alias":null,"isVip":1,"more":{}},{"name":"nobody"},{"id":8,"state":{},"name":null}]}')
  expect(await outcome(members)).toEqual([{ id: 7, state: 1, name: '12', isVip: true }, { id: 8, state: 0, name: '', isVip: false }])
  answer('{"code":200,"data":null}')
  expect(await outcome(members)).toEqual([])
  answer('{"code":200}')
  expect(await outcome(members)).toBe('refused: 系统维护中...')
})

it('lets an answer without data be the yes of a server that was only told something', async () => {
  answer('{"code":200}')
  expect(await outcome(() => ajax({ url: 'http://localhost/logout' }))).toEqual({ code: 200, message: '' })
})

it('waits for a long answer as long as something of it comes', async () => {
  vi.useFakeTimers()
  /** One character every 50 seconds, until there are no more */
  const trickle = (text: string, isWhole: boolean) => vi.stubGlobal('fetch', async (_: string, { signal }: RequestInit) => new Response(new ReadableStream({
    start(answer) {
      signal!.addEventListener('abort', () => answer.error(new TypeError('aborted')));
      [...text].forEach((part, at) => setTimeout(() => answer.enqueue(new TextEncoder().encode(part)), at * 50_000))
      if (isWhole)
        setTimeout(() => answer.close(), text.length * 50_000)
    },
  })))
  const afterAll = async (asked: Promise<unknown>) => (await Promise.all([asked, vi.runAllTimersAsync()]))[0]
  trickle('{"code":200,"data":{"name":"林"}}', true)
  expect(await afterAll(outcome(ask()))).toEqual({ name: '林' })
  trickle('{"code"', false)
  expect(await afterAll(outcome(ask()))).toBe('refused: 网络连接失败，请稍后重试')
  vi.useRealTimers()
})
