import { beforeEach, expect, it } from 'vitest'
import { signInForTest } from '@/data/testAccount'
import { GroupTable, UserTable } from '@/db/contactTables'
import { terminate } from '@/db/currentDatabase'
import { insert } from '@/db/queries'
import { useUser } from '@/store/user'
import { createPacketNotification } from './createPacketNotification'

const ME = 1
const LI = 7
const TEAM = 42

beforeEach(async () => {
  await signInForTest(ME, '林夏')
  await insert(UserTable, [{ id: LI, name: '李雷', alias: '老李' }])
  await insert(GroupTable, [{ id: TEAM, name: '登山队' }])
  useUser().aliasMap = { [LI]: '老李' }
  return terminate
})

const from = (action: number, more: object = {}) => ({ action: String(action), sender: String(LI), receiver: ME, format: 0, content: '到家了吗{微笑}', ...more })
const inTeam = (action: number, more: object = {}) => from(action, { sender: TEAM, extra: LI, title: JSON.stringify({ name: '李雷' }), ...more })

it.each([
  [from(0), '老李', '到家了吗[微笑]', '0', LI],
  [from(0, { format: 4, content: JSON.stringify({ name: 'a.pdf' }) }), '老李', '[文件]a.pdf', '0', LI],
  [from(0, { content: '<b>粗</b>\n下一行' }), '老李', '<b>粗</b> 下一行', '0', LI],
  [inTeam(3, { format: 1, content: '{}' }), '登山队', '老李：[图片]', '3', TEAM],
  [inTeam(3, { format: 5, content: JSON.stringify({ address: '法云弄1号' }) }), '登山队', '老李：[位置]', '3', TEAM],
  [inTeam(4), '登山队', '李雷：[机器人消息]', '3', TEAM],
  [from(200), '公众号消息', '您收到一条公众号消息', '200', LI],
  [from(901), '视频通话', '您收到来自老李 视频 通话 ', '901', LI],
  [from(910, { content: JSON.stringify({ 7: '李雷' }) }), '音频会议', '您收到来自李雷 音频会议', '910', LI],
])('creates a notification for %j', async (packet, title, text, type, id) => {
  expect(await createPacketNotification(packet, [])).toEqual({ title, text, payload: { type, id: String(id) } })
})

it('creates no notification for old packets or for muted chats', async () => {
  const quiet = [from(201), from(902), from(901, { state: 0 })]
  expect(await Promise.all(quiet.map(packet => createPacketNotification(packet, [])))).toEqual([undefined, undefined, undefined])

  const muted = [{ targetId: LI, type: 1 }, { targetId: TEAM, type: 2 }, { targetId: LI, type: 4 }]
  const told = await Promise.all([from(0), from(900), from(200), inTeam(3), inTeam(4)].map(packet => createPacketNotification(packet, muted)))
  expect(told.map(Boolean)).toEqual([false, false, false, false, true])
  // A group may have the same id as a muted user.
  expect(await createPacketNotification(inTeam(3), [{ targetId: TEAM, type: 1 }])).toBeDefined()
})
