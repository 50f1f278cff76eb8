/*
 * Follows own messages stored with `loading: 1` through three ways into the window: a page from
 * `older`, a second reading by `refresh` and arrivals found by `lookForNew`. Each must come out as
 * failed unless its sending is still registered in `underWay`.
 */
import type { MessageRow } from '@/data/types'
import { expect, it } from 'vitest'
import { signInForTest } from '@/data/testAccount'
import { MessageTable } from '@/db/messageTables'
import { insert } from '@/db/records'
import { underWay } from '@/features/chats/underWay'
import { useHistory } from './history'

const ME = 3101
const FRIEND = 9

it('offers to send again what the end of the app has cut off, however the window comes by it', async () => {
  await signInForTest(ME, '李雷')
  const written = (messageId: number): Partial<MessageRow> => ({ messageId, uuid: `text ${messageId}`, type: 'chat', action: '0', sender: ME, receiver: FRIEND, content: '到了吗', name: '李雷', format: 0, loading: 1, timestamp: messageId })
  await insert(MessageTable, [1, 2, 3].map(written))
  const history = useHistory(FRIEND, 0)
  const states = () => history.parts.value.flatMap(({ rows }) => rows).map(({ messageId, loading, fail }) => [messageId, loading, fail])
  const cutOff = [1, 2, 3].map(id => [id, 0, 1])
  await history.older()
  expect(states()).toEqual(cutOff)

  // One of them has been sent again, and the window reads the others with it.
  await history.refresh([1, 2, 3])
  expect(states()).toEqual(cutOff)
  await insert(MessageTable, [written(4), written(5)])
  // Has to come before `lookForNew`, which checks own loading rows as it shows them.
  underWay.add('text 5')
  await history.lookForNew()
  // 4 fails like the first three, while 5 keeps `loading` 1.
  expect(states()).toEqual([...cutOff, [4, 0, 1], [5, 1, expect.anything()]])
})
