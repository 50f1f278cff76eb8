import type { ConversationRow } from '../types'
import type { SocketPacket } from '@/wire/packet'
import { beforeEach, expect, it } from 'vitest'
import { GroupTable, MemeberTable, UserTable } from '@/db/contactTables'
import { insert } from '@/db/queries'
import { onAppEvent } from '@/frame/appEvents'
import { tabBar } from '@/frame/tabBar/tabBar'
import { useUser } from '@/store/user'
import { MUTE_TYPE } from '@/wire/notification'
import { handleTabBarBadge } from '../chats/badges'
import { setReplyRmove, setTop, updateReply } from '../chats/conversations'
import { setGroupDisturb, setSystemDisturb } from '../chats/muting'
import { storeAccountData } from '../storeAccountData'
import { signInForTest } from '../testAccount'
import { GetMessageList } from './history'
import { clearaction, clearMessages, updateRecall } from './messages'
import { updateUnReads } from './readReceipts'
import { storeMessagesAndUpdateChats } from './receive'

let me = 1000
let lastId = 0

const HAN = 12
const GROUP = 12

beforeEach(async () => {
  await signInForTest(++me, '李雷')
  await insert(UserTable, [{ id: HAN, name: '韩梅梅', alias: '梅梅' }])
  await insert(GroupTable, [{ id: GROUP, name: '羽毛球', uid: 5 }])
})

function from(sender: number, content: string, more: Partial<SocketPacket> = {}): SocketPacket {
  const id = ++lastId
  return { id, action: '0', sender: String(sender), receiver: String(me), content, format: 0, timestamp: 1_700_000_000_000 + id * 1000, ...more }
}
const inGroup = (author: number, content: string, more: Partial<SocketPacket> = {}) =>
  from(GROUP, content, { action: '3', extra: String(author), title: `{"name":"成员${author}"}`, ...more })

async function chats() {
  await Promise.all([updateReply(), handleTabBarBadge()])
  return useUser().replyList as ConversationRow[]
}
const shown = async () => (await chats()).map(({ type, sender, name, badge, content }) => `${type} ${sender} ${name} ${badge} ${content}`)
const marks = async () => (await chats()).map(({ symbols }) => symbols ? JSON.parse(symbols).map((mark: { extra: number }) => mark.extra) : [])

it('lists one chat per kind and peer with its latest message and unread count', async () => {
  const news: unknown[] = []
  const stop = onAppEvent('updateMessageList', chat => news.push(chat))
  const late = from(HAN, '更早')
  await storeMessagesAndUpdateChats([from(HAN, '你好'), inGroup(HAN, '打球吗')])
  await storeMessagesAndUpdateChats([from(HAN, '在吗'), from(0, '系统维护', { action: '2' }), from(0, '新服务', { action: '5' })])
  stop()
  await storeMessagesAndUpdateChats([late])
  expect(await shown()).toEqual(['service 0 服务通知 1 新服务', 'system 0 系统通知 1 系统维护', `chat ${HAN} 韩梅梅 3 在吗`, `group ${GROUP} 羽毛球 1 打球吗`])
  expect(tabBar.list[0].badge).toBe('6')
  expect(news).toEqual([{ type: 'chat', id: HAN }, { type: 'group', id: GROUP }, { type: 'chat', id: HAN }, { type: 'system', id: 0 }, { type: 'service', id: 0 }])
})

it.each([
  ['an hour ahead of the phone', 3_600_000, true],
  ['days ahead of every clock', 3 * 86_400_000, false],
])('dates a message %s', async (_, ahead, isKept) => {
  const timestamp = Date.now() + ahead
  await storeMessagesAndUpdateChats([from(HAN, '你好', { timestamp })])
  const { data: [row] } = await GetMessageList(HAN, 0)
  expect(row.timestamp === timestamp).toBe(isKept)
  expect(row.timestamp).toBeGreaterThan(Date.now() - 60_000)
})

it('keeps showing a quiet group\'s latest message after cleaning up old ones', async () => {
  const days = (count: number) => ({ timestamp: Date.now() - count * 86_400_000 })
  await storeMessagesAndUpdateChats([inGroup(31, '很久以前', days(70)), inGroup(31, '打球吗', days(50)), inGroup(31, '移出了成员', { ...days(40), action: '312' })])
  expect(await shown()).toEqual([`group ${GROUP} 羽毛球 3 移出了成员`])
  await clearaction()
  expect(await shown()).toEqual([`group ${GROUP} 羽毛球 2 打球吗`])
  await clearMessages()
  expect(await shown()).toEqual([`group ${GROUP} 羽毛球 1 打球吗`])
})

it('ignores a message that is delivered twice', async () => {
  const [hello, question] = [from(HAN, '你好'), from(HAN, '你好')]
  await storeMessagesAndUpdateChats([hello, question, question])
  expect(await shown()).toEqual([`chat ${HAN} 韩梅梅 2 你好`])

  await updateUnReads(HAN, 0)
  await updateRecall(question.id!, '101', HAN)
  const { data } = await GetMessageList(HAN, 0)
  await storeMessagesAndUpdateChats([question, hello])
  expect((await GetMessageList(HAN, 0)).data).toEqual(data)
  expect(await shown()).toEqual([`chat ${HAN} 韩梅梅 0 撤回了一条消息`])
  expect(tabBar.list[0].badge).toBe('')
})

it('marks each member who mentions the user or everyone once', async () => {
  await storeMessagesAndUpdateChats([inGroup(31, '@李雷\u00A0来吗'), inGroup(32, '@李明 来吗'), inGroup(33, '所 有 人 注意'), inGroup(31, '@李雷')])
  expect(await marks()).toEqual([[31, 33]])
  // The user has a nickname in this group.
  await insert(MemeberTable, [{ uid: me, groupId: GROUP, name: '李雷', alias: '球王' }])
  await storeMessagesAndUpdateChats([inGroup(34, '所有人'), inGroup(35, '好'), inGroup(36, '@球王')])
  expect(await marks()).toEqual([[31, 33, 34, 36]])
})

it('doesn\'t count messages in the open chat or from the user\'s other devices', async () => {
  useUser().routePath = { id: String(GROUP), action: '3' }
  await storeMessagesAndUpdateChats([
    inGroup(31, '@李雷'),
    from(HAN, '一'),
    from(me, '我在电脑上', { action: '109', extra: String(HAN) }),
    from(GROUP, '我也在', { action: '320', title: '{"name":"李雷"}' }),
  ])
  expect(await shown()).toEqual([`group ${GROUP} 羽毛球 0 我也在`, `chat ${HAN} 韩梅梅 1 我在电脑上`])
  expect(await marks()).toEqual([[], []])
  const [own] = (await GetMessageList(HAN, 0)).data
  expect(own).toMatchObject({ action: '0', sender: me, receiver: HAN, name: '李雷', loading: 0 })
  const [ownInGroup] = (await GetMessageList(GROUP, 3)).data
  expect(ownInGroup).toMatchObject({ action: '3', sender: GROUP, extra: me, name: '李雷' })
})

it('counts a muted chat\'s messages, but not in the tab\'s badge', async () => {
  await storeMessagesAndUpdateChats([inGroup(31, '一'), inGroup(31, '二'), inGroup(31, '退出群聊', { action: '302' }), from(HAN, '三')])
  await handleTabBarBadge()
  expect(tabBar.list[0].badge).toBe('3')
  await setGroupDisturb(GROUP, 1)
  await setGroupDisturb(GROUP, 1)
  expect((await chats()).find(({ type }) => type === 'group')).toMatchObject({ badge: 2, disturb: 1 })
  expect(tabBar.list[0].badge).toBe('1')
  await setGroupDisturb(GROUP, 0)
  await handleTabBarBadge()
  expect(tabBar.list[0].badge).toBe('3')
})

it('reactivates an ended chat only for later messages', async () => {
  const [first, between, after] = [from(HAN, '一'), from(HAN, '二'), from(HAN, '四')]
  const end = Number(between.timestamp) + 1
  await storeMessagesAndUpdateChats([first])
  await setReplyRmove({ type: 'chat', sender: HAN }, end)
  await storeMessagesAndUpdateChats([between])
  expect(await chats()).toMatchObject([{ remove: 1, content: '二' }])
  await storeMessagesAndUpdateChats([after])
  expect(await chats()).toMatchObject([{ remove: 0, content: '四' }])
})

it('shows pinned chats first, and no badge for a missed call', async () => {
  await storeMessagesAndUpdateChats([from(HAN, '一'), from(13, '', { action: '901', state: 0 })])
  expect(await chats()).toMatchObject([{ sender: 13, badge: 0, content: '{"text":"未接电话","type":"video"}' }, { sender: HAN }])
  await setTop(HAN, 'chat', 1)
  expect(await chats()).toMatchObject([{ sender: HAN }, { sender: 13 }])
})

it('shows the sum of the chats\' badges on the tab, without muted ones', async () => {
  const counts = async () => [(await chats()).filter(({ disturb }) => disturb !== 1).reduce((sum, { badge }) => sum + badge, 0), tabBar.list[0].badge]
  await setSystemDisturb(0, 1)
  await storeMessagesAndUpdateChats([from(HAN, '一'), from(13, '', { action: '901', state: 0 }), from(0, '系统维护', { action: '2' }), from(0, '新服务', { action: '5' })])
  expect(await counts()).toEqual([2, '2'])
  await storeAccountData({ silentNotificationList: [MUTE_TYPE.service, MUTE_TYPE.interaction].map(type => ({ targetId: 0, type })) })
  await storeMessagesAndUpdateChats([from(0, '赞了你', { action: '6' })])
  expect(await counts()).toEqual([2, '2'])
  expect((await chats()).filter(({ disturb }) => disturb === 1).map(({ type }) => type)).toEqual(['interaction', 'service'])
})

it('quotes only messages of the same chat, without nested quotes', async () => {
  const asked = from(HAN, '几点')
  const secret = from(13, '秘密')
  const answer = from(HAN, '七点', { title: JSON.stringify({ qt: asked.id }) })
  const again = from(HAN, '好', { title: JSON.stringify({ qt: answer.id }) })
  await storeMessagesAndUpdateChats([asked, secret, answer])
  await storeMessagesAndUpdateChats([again, from(HAN, '偷看', { title: JSON.stringify({ qt: secret.id }) }), from(HAN, '坏标题', { title: '{"qt":' })])
  const quotes = (await GetMessageList(HAN, 0)).data.map(({ quote }) => quote && JSON.parse(quote))
  expect(quotes).toMatchObject(['', '', { content: '七点', quote: '' }, { content: '几点' }, ''])
})

it('keeps the chats of different accounts apart', async () => {
  const first = me
  await storeMessagesAndUpdateChats([from(HAN, '给第一个')])
  await signInForTest(++me, '另一个')
  expect(await chats()).toEqual([])
  await signInForTest(first, '李雷')
  expect(await chats()).toMatchObject([{ content: '给第一个' }])
})
