/*
 * Tests what happens to a chat's unread state when the user leaves while the message queue is
 * still storing something. Both tests queue a storing task, go back, and expect the work queued on
 * hiding to run after it. A displayed row leads to marking as read, a chat without rows to a
 * recount.
 */
import type { ChatPeerAndRights } from './chatPeerAndRights'
import type { ChatHistoryState } from '@/components/chat/useChatHistory'
import { expect, it, vi } from 'vitest'
import { createApp, effectScope } from 'vue'
import { storeMessagesAndUpdateChats } from '@/data/messages/receive'
import { signInForTest } from '@/data/testAccount'
import { markChatAsRead } from '@/features/chats/readChat'
import { pageKey } from '@/frame/page'
import { back, markReadyAndRunHooks, navigate, openInitialPages, topPage } from '@/frame/stack/stack'
import { messageQueue } from '@/messaging/queues'
import { useUser } from '@/store/user'
import { useMarkAsRead } from './markAsRead'

// Replaced so that its calls can be counted. The recount isn't replaced, so the second test can
// check the database.
vi.mock('@/features/chats/readChat', () => ({ markChatAsRead: vi.fn() }))

/** Opens a chat in which these messages are displayed. */
function openChat(rows: object[]) {
  openInitialPages('')
  navigate('navigateTo', '/pages/dialog/index?id=8&action=0')
  markReadyAndRunHooks(topPage()!)
  const app = createApp({})
  app.provide(pageKey, topPage()!)
  app.runWithContext(() => effectScope().run(() => useMarkAsRead({ peer: '8', action: '0' } as ChatPeerAndRights, { chunks: { value: [{ rows }] } } as unknown as ChatHistoryState)))
}

it('marks messages as read that were still being stored when the user left the chat', async () => {
  await signInForTest(970, '林夏')
  let isStored = () => {}
  const stored = messageQueue(() => new Promise<void>(resolve => isStored = resolve))
  // The negative id and a sender other than 970 make this row count as another person's message
  // still being stored.
  openChat([{ id: -5, type: 'chat', action: '0', sender: 8 }])
  expect(markChatAsRead).toHaveBeenCalledTimes(1)

  back()
  // Gives a call that didn't wait for the storing task the chance to show up too early.
  await new Promise(resolve => setTimeout(resolve))
  expect(markChatAsRead).toHaveBeenCalledTimes(1)
  isStored()
  await stored
  await vi.waitFor(() => expect(markChatAsRead).toHaveBeenCalledTimes(2))
})

it('counts a message as unread that was being stored, but not displayed, when the user left the chat', async () => {
  const db = await signInForTest(971, '林夏')
  openChat([])
  useUser().routePath = { id: '8', action: '0' }
  // Queued before `back()`, so the recount finds the row and sets the badge to 1.
  const stored = messageQueue(() => storeMessagesAndUpdateChats([{ id: 5, action: '0', sender: '8', receiver: '971', content: '好', format: 0, timestamp: 1 }]))
  back()
  await stored
  await vi.waitFor(async () => expect(await db.all('SELECT sender, badge FROM Replys')).toEqual([{ sender: 8, badge: 1 }]))
})
