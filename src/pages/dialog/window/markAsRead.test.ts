import type { ChatPeerAndRights } from './chatPeerAndRights'
import type { ChatHistoryState } from '@/components/chat/useChatHistory'
import { expect, it, vi } from 'vitest'
import { createApp, effectScope } from 'vue'
import { signInForTest } from '@/data/testAccount'
import { markChatAsRead } from '@/features/chats/readChat'
import { pageKey } from '@/frame/page'
import { back, markReadyAndRunHooks, navigate, openInitialPages, topPage } from '@/frame/stack/stack'
import { messageQueue } from '@/messaging/queues'
import { useMarkAsRead } from './markAsRead'

vi.mock('@/features/chats/readChat', () => ({ markChatAsRead: vi.fn() }))

it('marks messages as read that were still being stored when the user left the chat', async () => {
  await signInForTest(970, '林夏')
  openInitialPages('')
  navigate('navigateTo', '/pages/dialog/index?id=8&action=0')
  markReadyAndRunHooks(topPage()!)
  let isStored = () => {}
  const stored = messageQueue(() => new Promise<void>(resolve => isStored = resolve))
  const rows = [{ id: -5, type: 'chat', action: '0', sender: 8 }]
  const app = createApp({})
  app.provide(pageKey, topPage()!)
  app.runWithContext(() => effectScope().run(() => useMarkAsRead({ peer: '8', action: '0' } as ChatPeerAndRights, { chunks: { value: [{ rows }] } } as unknown as ChatHistoryState)))
  expect(markChatAsRead).toHaveBeenCalledTimes(1)

  back()
  await new Promise(resolve => setTimeout(resolve))
  expect(markChatAsRead).toHaveBeenCalledTimes(1)
  isStored()
  await stored
  await vi.waitFor(() => expect(markChatAsRead).toHaveBeenCalledTimes(2))
})
