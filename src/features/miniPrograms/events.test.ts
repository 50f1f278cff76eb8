import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { MINI_PROGRAMS } from '@/common/miniPrograms'
import { onNews } from '@/frame/news'
import { hearProgram } from './events'

beforeEach(() => setActivePinia(createPinia()))

it('closes the services that ask for it, and hears nothing that a service may not ask', async () => {
  const close = vi.fn()
  const ask = (id: string, name: unknown) => hearProgram(id, name, null, close)
  for (const id of [MINI_PROGRAMS.charity, MINI_PROGRAMS.wheel, MINI_PROGRAMS.sisterPlatform, MINI_PROGRAMS.hotel, MINI_PROGRAMS.idleGoods])
    await ask(id, 'delMiniProgram')
  expect(close).toHaveBeenCalledTimes(5)

  await ask(MINI_PROGRAMS.pointsMall, 'delMiniProgram')
  await ask(MINI_PROGRAMS.further, 'delMiniProgram')
  await ask(MINI_PROGRAMS.wheel, 'toString')
  await ask('unknown', 'delMiniProgram')
  expect(close).toHaveBeenCalledTimes(5)
})

it('tells the page that shows the tasks when one is done', async () => {
  const done = vi.fn()
  onNews('get_receiveTaskCallHost', done)
  await hearProgram(MINI_PROGRAMS.sisterPlatform, 'receiveTaskCallHost', undefined, () => {})
  expect(done).toHaveBeenCalledOnce()
})
