import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { overlays } from '@/frame/overlays'
import { ajax, ApiError } from './client'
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

it('reads the same in whatever way a server writes it', async () => {
  answer('{"code":"200","data":{"name":"12","telephone":"13800000001","list":null,"rows":[{"id":"7","groupId":"8","state":"0","type":"arr","orderId":"12345678901234567890","list":null}]}}')
  expect(await outcome(ask())).toEqual({ name: '12', telephone: '13800000001', rows: [{ id: 7, groupId: 8, state: 0, type: 'arr', orderId: '12345678901234567890' }] })
})

it('takes null for a list in which nothing stands, but no answer without one', async () => {
  const list = async () => (await ajax<object[]>({ url: 'http://localhost/list', isList: true })).data
  answer('{"code":200,"data":null}')
  expect(await outcome(list)).toEqual([])
  answer('{"code":200}')
  expect(await outcome(list)).toBe('refused: 系统维护中...')
})

it('lets an answer without data be the yes of a server that was only told something', async () => {
  answer('{"code":200}')
  expect(await outcome(() => ajax({ url: 'http://localhost/logout' }))).toEqual({ code: 200, message: '' })
})
