/*
 * Checks how rows of the chat list are named, labelled and opened, and the helpers around the
 * list: unread jumps, contact grouping and the placing of the long-press menu. Rows come from one
 * factory whose defaults each case overrides. Customer service is the only asynchronous part: its
 * label depends on a mocked server answer, so that test asks twice.
 */
import type { ChatListRow } from '@/data/chats/conversations'
import { expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { groupContactsByLetter } from '@/common/texts/groupContactsByLetter'
import { get_long_press, MENU_SIZE } from '@/pages/index/longPressPlace'
import { findNextUnreadChatIndex } from '@/pages/index/nextUnreadChat'
import { chatNameOf, chatPageOf, chatTypeLabelOf, hasUnreadMention } from './conversation'

/** The server knows one person as customer service. */
vi.mock('@/api/login', async original => ({
  ...await original<object>(),
  // Only id 8 is confirmed, so a row with the default sender 7 can claim `userType` 1 in its title
  // and still get no label.
  userCustomerInfo: async (id: number) => ({ data: { isCustomer: id === 8 } }),
}))

const chat = (fields: Partial<ChatListRow> = {}) => ({
  id: 1,
  sender: 7,
  action: '0',
  type: 'chat',
  name: '陈雨',
  alias: '',
  badge: 0,
  top: 0,
  disturb: 0,
  symbols: '',
  ...fields,
} as ChatListRow)

it.each([
  ['a contact by the user\'s own remark', { alias: '小雨' }, '小雨', undefined, '/pages/dialog/index', { user_name: '小雨', userType: '3' }],
  ['customer service', { sender: 8, name: '', title: '{"name":"客服小林","userType":1}' }, '客服小林', '客服', '/pages/dialog/index', { user_name: '客服小林', userType: '1' }],
  ['somebody who only claims to be customer service', { title: '{"userType":1}' }, '陈雨', undefined, '/pages/dialog/index', { user_name: '陈雨' }],
  ['an invalid title', { title: '<b>' }, '陈雨', undefined, '/pages/dialog/index', { user_name: '陈雨', userType: '3' }],
  ['a group', { type: 'group', action: '3', alias: 'x' }, '陈雨', '群聊', '/pages/dialog/index', { action: '3' }],
  ['interaction notices', { type: 'interaction', action: '6' }, '陈雨', '官方', '/pages/dynamics/information', { id: 7, action: '6' }],
  ['an official account', { type: 'official', action: '200' }, '陈雨', undefined, '/pages/officialAccount/index', { id: 7, action: '200' }],
])('displays and opens a chat with %s', async (_, fields, name, tag, url, params) => {
  const row = chat(fields)
  expect(chatNameOf(row)).toBe(name)
  // This first call only starts the request and can't give the customer service label yet; the
  // tick lets the mocked answer be stored before the label is read again.
  chatTypeLabelOf(row)
  await nextTick()
  expect(chatTypeLabelOf(row)?.text).toBe(tag)
  expect(chatPageOf(row)[0]).toBe(url)
  // Matches only the listed parameters, so a case can leave out others, such as the group's
  // `userType`.
  expect(chatPageOf(row)[1]).toMatchObject(params)
})

it('detects a mention only in a non-empty list', () => {
  // `{}` is valid JSON but no array, so it counts as no mention.
  expect(['[{"extra":5}]', '[]', '', '{}', 'x'].map(symbols => hasUnreadMention(chat({ symbols })))).toEqual([true, false, false, false, false])
})

it('jumps to the next unread chat, even if the previous one was read meanwhile', () => {
  // The index serves as sender, so the keys run from `chat-0` to `chat-4`, with unread rows at 1,
  // 3 and 4.
  const rows = [0, 2, 0, 1, 5].map((badge, sender) => chat({ sender, badge }))
  expect(findNextUnreadChatIndex(rows, '')).toBe(1)
  expect(findNextUnreadChatIndex(rows, 'chat-1')).toBe(3)
  expect(findNextUnreadChatIndex(rows, 'chat-2')).toBe(3)
  // After the last unread row the search wraps round to the first, index 1.
  expect(findNextUnreadChatIndex(rows, 'chat-4')).toBe(1)
  expect(findNextUnreadChatIndex([chat(), chat()], 'chat-7')).toBe(0)
})

it('sorts contacts by their displayed name, without the user', () => {
  const person = (id: number, name: string, alias = '') => ({ id, name, alias })
  // The user's own id is left out although it's a string here and a number in the list. 张三 goes
  // under A because of the remark Anna.
  const groups = groupContactsByLetter([person(1, '林夏'), person(2, '张三', 'Anna'), person(3, '007'), person(4, '李雷'), person(5, '安妮')], '1')
  expect(groups.map(({ letter, data }) => letter + data.map(({ id }) => id))).toEqual(['A5,2', 'L4', '#3'])
})

it('opens the menu beside the row and within the frame', () => {
  const frame = { top: 20, left: 100, right: 490, bottom: 864 }
  for (const top of [70, 145, 220, 400, 790]) {
    const row = { top, bottom: top + 75, left: 100, right: 490 }
    const { left, bottom } = get_long_press(row, frame)
    // `bottom` is a distance from the frame's lower edge, so it's turned into coordinates that
    // compare with the row's.
    const menu = { top: frame.bottom - bottom - MENU_SIZE.height, bottom: frame.bottom - bottom }
    expect(left).toBe(115)
    expect(menu.top).toBeGreaterThan(frame.top)
    expect(menu.bottom).toBeLessThan(frame.bottom)
    expect(menu.bottom <= row.top || menu.top >= row.bottom).toBe(true)
  }
})
