import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { flag, id, list, number, optional, record, text } from '@/common/schema'
import { serverNow } from '@/common/time/serverTime'
import { overlays } from '@/frame/overlays'
import { useUser } from '@/store/user'
import { ajax, ApiError, isNoResponseError, isRefusal, isRefusedWith } from './client'
import '@/data/testAccount'

setActivePinia(createPinia())

const answer = (body: string, status = 200) => vi.stubGlobal('fetch', async () => new Response(body, { status }))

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
  ['{"code":401,"message":"暂无权限"}', 200, 'refused: 暂无权限', 'refused: 暂无权限'],
  ['<!doctype html><p>Welcome</p>', 200, 'refused: 系统维护中...', 'refused: 系统维护中...'],
  ['<p>Bad Gateway</p>', 502, 'refused: 系统维护中...', 'refused: 系统维护中...'],
])('handles the response %s', async (body, status, promised, expectedIfOptional) => {
  answer(body, status)
  expect(await outcome(ask())).toEqual(promised)
  expect(await outcome(ask(true))).toEqual(expectedIfOptional)
})

it.each([
  ['<h1>Not Found</h1>', 404, 'unanswered'],
  ['<h1>Internal Server Error</h1>', 500, 'unanswered'],
  ['<h1>Unknown Error</h1>', 520, 'unanswered'],
  ['{"message":"upstream timed out"}', 500, 'unanswered'],
  ['', 500, 'unanswered'],
  ['{"code":"404","message":"没有这个用户"}', 404, 'refused'],
  ['{"code":500}', 502, 'refused'],
])('distinguishes the server from a proxy: %s with %i', async (body, status, meant) => {
  answer(body, status)
  const error = await ajax({ url: 'http://localhost/user', quiet: true }).catch(error => error)
  expect([isRefusal(error), isNoResponseError(error)]).toEqual([meant === 'refused', meant === 'unanswered'])
  expect(isRefusedWith(error, status)).toBe(body.includes('"404"'))
})

it('reads all formats that servers use for the same value', async () => {
  const member = record({ id, state: number, name: text, alias: optional(text), isVip: flag })
  const members = async () => (await ajax({ url: 'http://localhost/list', reads: list(member) })).data
  answer('{"code":"200","data":[{"id":"7","state":"1","name":12,"alias":null,"isVip":1,"more":{}},{"name":"nobody"},{"id":8,"state":{},"name":null}]}')
  expect(await outcome(members)).toEqual([{ id: 7, state: 1, name: '12', isVip: true }, { id: 8, state: 0, name: '', isVip: false }])
  answer('{"code":200,"data":null}')
  expect(await outcome(members)).toEqual([])
  answer('{"code":200}')
  expect(await outcome(members)).toBe('refused: 系统维护中...')
})

it('accepts a success without data when none is needed', async () => {
  answer('{"code":200}')
  expect(await outcome(() => ajax({ url: 'http://localhost/logout' }))).toEqual({ code: 200, message: '' })
})

it('waits for a long response as long as data keeps arriving', async () => {
  vi.useFakeTimers()
  /** Sends one character every 50 seconds. */
  const trickle = (body: string, isWhole: boolean) => vi.stubGlobal('fetch', async (_: string, { signal }: RequestInit) => new Response(new ReadableStream({
    start(controller) {
      signal!.addEventListener('abort', () => controller.error(new TypeError('aborted')));
      [...body].forEach((part, at) => setTimeout(() => controller.enqueue(new TextEncoder().encode(part)), at * 50_000))
      if (isWhole)
        setTimeout(() => controller.close(), body.length * 50_000)
    },
  })))
  const afterAll = async (asked: Promise<unknown>) => (await Promise.all([asked, vi.runAllTimersAsync()]))[0]
  trickle('{"code":200,"data":{"name":"林"}}', true)
  expect(await afterAll(outcome(ask()))).toEqual({ name: '林' })
  trickle('{"code"', false)
  expect(await afterAll(outcome(ask()))).toBe('refused: 网络连接失败，请稍后重试')
  vi.useRealTimers()
})

it('takes the time only from server responses, and updates it with each', async () => {
  const answered = async (body: string, date: string) => {
    vi.stubGlobal('fetch', async () => new Response(body, { headers: { date: new Date(date).toUTCString() } }))
    await ajax({ url: 'http://localhost/user', quiet: true }).catch(() => {})
    return new Date(serverNow()).toISOString().slice(0, 16)
  }
  expect(await answered('{"code":200}', '2031-05-01T08:00:10Z')).toBe('2031-05-01T08:00')
  expect(await answered('<h1>Welcome</h1>', '2001-01-01T00:00:00Z'), 'a proxy has another clock').toBe('2031-05-01T08:00')
  // The phone was asleep, which stops the timer that measures the time.
  expect(await answered('{"code":500}', '2031-05-01T11:30:10Z')).toBe('2031-05-01T11:30')
})

it('never gives the previous user\'s response to the next user', async () => {
  const user = useUser()
  user.token = 'first'
  let reply = (_: Response) => {}
  vi.stubGlobal('fetch', () => new Promise(resolve => reply = resolve))
  const asked = outcome(async () => (await ajax({ url: 'http://localhost/purse', needToken: true })).data)
  user.token = 'second'
  reply(Response.json({ code: 200, data: 'of the first' }))
  expect(await asked).toBe('refused: ')
})

it('sends 0 and false as query parameters and omits undefined ones', async () => {
  let asked = ''
  vi.stubGlobal('fetch', async (address: string) => {
    asked = address
    return Response.json({ code: 200 })
  })
  await ajax({ url: 'http://localhost/list', params: { type: 0, isAll: false, name: '', from: undefined, until: null } })
  expect(asked).toBe('http://localhost/list?type=0&isAll=false&name=')
})

it('never sends what has waited for another answer in the name of the next user', async () => {
  const user = useUser()
  const requests: (() => void)[] = []
  vi.stubGlobal('fetch', () => new Promise(resolve => requests.push(() => resolve(new Response('{"code":200}')))))
  user.token = 'first'
  const comment = (content: string) => ajax({ url: 'http://localhost/comment', method: 'POST', data: { content }, needToken: true, mayBeEmpty: true, makes: 'comment' }).then(() => 'sent', () => 'dropped')
  const sent = [comment('早'), comment('晚')]
  await vi.waitFor(() => expect(requests).toHaveLength(1))
  user.token = 'next'
  requests[0]()
  expect(await Promise.all(sent)).toEqual(['dropped', 'dropped'])
  expect(requests).toHaveLength(1)
})
