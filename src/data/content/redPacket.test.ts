/*
 * Stores a message, runs `set_get_rob` on it and checks that the new content reaches both the
 * database and the listeners.
 */
import { expect, it } from 'vitest'
import { onAppEvent } from '@/frame/appEvents'
import { getMsg } from '../messages/history'
import { insertMessage } from '../messages/messages'
import { signInForTest } from '../testAccount'
import { set_get_rob } from './redPacket'

it('saves that a red packet was opened and updates the open chat', async () => {
  const user = 71
  await signInForTest(user, '李雷')
  const id = await insertMessage({ messageId: 5, type: 'chat', action: '0', sender: 2, receiver: user, format: 30, unread: 0, content: '{"is_red_open":0}', timestamp: 10 } as never)
  const told: object[] = []
  const stop = onAppEvent('set_get_rob_obj', message => told.push(message.content))
  // The quote in the title must survive being saved as JSON.
  const content = { is_red_open: 1, title: '恭喜"发财' }
  await set_get_rob({ id, messageId: 5, timestamp: 10, content })
  stop()
  expect(JSON.parse((await getMsg({ id }))!.content as string)).toEqual(content)
  expect(told).toEqual([content])
  // Listeners get an object parsed from the saved text, not the caller's own.
  expect(told[0]).not.toBe(content)
})
