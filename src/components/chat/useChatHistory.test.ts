/*
 * Checks through a test database that own messages stored with `loading` 1 come out as failed on
 * each of three ways into the list: a page of history, a refresh and the arrival of new rows.
 */
import type { MessageRow } from '@/data/types'
import { expect, it } from 'vitest'
import { signInForTest } from '@/data/testAccount'
import { MessageTable } from '@/db/messageTables'
import { insert } from '@/db/queries'
import { sendingMessages } from '@/store/sendingMessages'
import { useChatHistory } from './useChatHistory'

const ME = 3101
const FRIEND = 9

it('offers to send messages again that were interrupted when the app was closed, however they are loaded', async () => {
  await signInForTest(ME, '李雷')
  const written = (messageId: number): Partial<MessageRow> => ({ messageId, uuid: `text ${messageId}`, type: 'chat', action: '0', sender: ME, receiver: FRIEND, content: '到了吗', name: '李雷', format: 0, loading: 1, timestamp: messageId })
  await insert(MessageTable, [1, 2, 3].map(written))
  const history = useChatHistory(FRIEND, 0)
  const states = () => history.chunks.value.flatMap(({ rows }) => rows).map(({ messageId, loading, fail }) => [messageId, loading, fail])
  // Expected as id, `loading`, `fail`: a stored 1 for `loading` turns into 0 with `fail` 1,
  // because no uuid is registered as being sent yet.
  const cutOff = [1, 2, 3].map(id => [id, 0, 1])
  await history.loadOlder()
  expect(states()).toEqual(cutOff)

  // One of the messages was sent again, which reloads the others, too.
  await history.refresh([1, 2, 3])
  expect(states()).toEqual(cutOff)
  await insert(MessageTable, [written(4), written(5)])
  // Message 5 counts as still being sent, so it keeps `loading` 1 while message 4 is marked as
  // failed.
  sendingMessages.add('text 5')
  await history.loadNew()
  expect(states()).toEqual([...cutOff, [4, 0, 1], [5, 1, expect.anything()]])
})
