/*
 * Runs `postPaidRedPacket` twice for one packet with the sending mocked but the message storage
 * not, then checks by `extra` whose messages the group contains.
 */
import { expect, it, vi } from 'vitest'
import { GetMessageList } from '@/data/messages/history'
import { storeMessagesAndUpdateChats } from '@/data/messages/receive'
import { signInForTest } from '@/data/testAccount'
import { postPaidRedPacket } from './postPaidRedPacket'

vi.mock('@/features/chats/postMessage', () => ({ postMessage: async () => {} }))

it('posts a paid red packet once, even if another member has used its uuid', async () => {
  const [me, other, group] = [5, 6, 12]
  await signInForTest(me, '李雷')
  // Takes the `uuid` that packet 7 will get. The lookup also compares `extra`, so this row must
  // not count as posted.
  await storeMessagesAndUpdateChats([{ id: 1, action: '3', sender: String(group), extra: String(other), receiver: String(me), content: '你好', format: 0, uuid: 'red packet 7', timestamp: 1_700_000_000_000 }])
  const packet = { id: 7, businessId: group, remark: '' } as Parameters<typeof postPaidRedPacket>[0]
  await postPaidRedPacket(packet)
  await postPaidRedPacket(packet)
  const { data } = await GetMessageList(group, 3)
  expect(data.map(({ extra }) => extra)).toEqual([me, other])
})
