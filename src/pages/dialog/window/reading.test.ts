/*
 * Checks that leaving a chat while a displayed message is still being stored marks the chat as
 * read a second time, once the storing ends. The first call comes from showing the page; the
 * second waits in `atOnce` behind the unresolved task.
 */
import type { ChatHeader } from './header'
import type { ChatHistory } from '@/components/chat/history'
import { expect, it, vi } from 'vitest'
import { createApp, effectScope } from 'vue'
import { signInForTest } from '@/data/testAccount'
import { readChat } from '@/features/chats/readChat'
import { pageKey } from '@/frame/page'
import { back, becomeReady, navigate, openFirst, topPage } from '@/frame/stack/stack'
import { atOnce } from '@/messaging/lane'
import { useReading } from './reading'

vi.mock('@/features/chats/readChat', () => ({ readChat: vi.fn() }))

it('counts as read what was still being stored when its reader turned back', async () => {
  await signInForTest(970, '林夏')
  openFirst('')
  navigate('navigateTo', '/pages/dialog/index?id=8&action=0')
  becomeReady(topPage()!)
  // Becomes the promise's `resolve` once the queued task starts, so that the test decides when
  // storing ends.
  let isStored = () => {}
  const stored = atOnce(() => new Promise<void>(resolve => isStored = resolve))
  const rows = [{ id: -5, type: 'chat', action: '0', sender: 8 }]
  const app = createApp({})
  app.provide(pageKey, topPage()!)
  app.runWithContext(() => effectScope().run(() => useReading({ peer: '8', action: '0' } as ChatHeader, { parts: { value: [{ rows }] } } as unknown as ChatHistory)))
  expect(readChat).toHaveBeenCalledTimes(1)

  back()
  await new Promise(resolve => setTimeout(resolve))
  // Still one: the call queued by `back()` must not overtake the storing task.
  expect(readChat).toHaveBeenCalledTimes(1)
  isStored()
  await stored
  await vi.waitFor(() => expect(readChat).toHaveBeenCalledTimes(2))
})
