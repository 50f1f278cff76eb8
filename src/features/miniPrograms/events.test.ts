/*
 * Checks which events of a mini program get through `handleEventFromMiniProgram`, by counting the
 * calls of a spy passed as `close` and of a listener for the app event.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { MINI_PROGRAMS } from '@/common/miniPrograms'
import { onAppEvent } from '@/frame/appEvents'
import { handleEventFromMiniProgram } from './events'

beforeEach(() => setActivePinia(createPinia()))

it('closes a mini program at its own request, and ignores events that it isn\'t allowed to send', async () => {
  const close = vi.fn()
  const ask = (id: string, name: unknown) => handleEventFromMiniProgram(id, name, null, close)
  for (const id of [MINI_PROGRAMS.charity, MINI_PROGRAMS.wheel, MINI_PROGRAMS.sisterPlatform, MINI_PROGRAMS.hotel, MINI_PROGRAMS.idleGoods])
    await ask(id, 'delMiniProgram')
  expect(close).toHaveBeenCalledTimes(5)

  // None of these four calls may raise the count above 5: the points mall has handlers but none
  // for closing, and an id without an entry gets an empty table.
  await ask(MINI_PROGRAMS.pointsMall, 'delMiniProgram')
  await ask(MINI_PROGRAMS.further, 'delMiniProgram')
  // Objects inherit `toString`, so a plain lookup would find a function; `Object.hasOwn` rejects
  // it.
  await ask(MINI_PROGRAMS.wheel, 'toString')
  await ask('unknown', 'delMiniProgram')
  expect(close).toHaveBeenCalledTimes(5)
})

it('updates the task page when a task is done', async () => {
  const done = vi.fn()
  onAppEvent('get_receiveTaskCallHost', done)
  await handleEventFromMiniProgram(MINI_PROGRAMS.sisterPlatform, 'receiveTaskCallHost', undefined, () => {})
  expect(done).toHaveBeenCalledOnce()
})
