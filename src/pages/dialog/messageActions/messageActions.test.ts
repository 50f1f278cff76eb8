/*
 * Checks which menu entries a message offers, where its menu opens, and what is kept when messages
 * are forwarded. The menu cases vary two base rows, one from a chat and one from a group, and
 * compare the button labels as one string, so a wrong order fails too. A test account is signed in
 * first, because whether a row is the user's own affects the entries.
 */
import type { ActionName } from './menuEntries'
import type { MessageRow } from '@/data/types'
import { beforeAll, expect, it } from 'vitest'
import { signInForTest } from '@/data/testAccount'
import { convertForForwarding, createChatRecord, parseChatRecord } from '@/features/forwarding/forwardedMessages'
import { MENU_ENTRIES, menuEntriesFor } from './menuEntries'
import { calculateMenuPosition } from './menuPosition'

beforeAll(() => signInForTest(1, '陈雨'))

const inChat = { type: 'chat', action: '0', sender: 1, receiver: 2, extra: 1, format: 0, content: '好', loading: 0, fail: 0, isLocal: 0, name: '陈雨' } as MessageRow
const inGroup = { ...inChat, type: 'group', action: '3', sender: 7, receiver: 1 } as MessageRow
/**
 * Loading is 1 here on purpose: it takes recalling and quoting away from the user's own message,
 * but another person's message can still be quoted.
 */
const ofOther = { sender: 2, receiver: 1, loading: 1 }
const call = { action: '905', isLocal: 1, content: '{"type":"voice"}' }

/**
 * Each case holds a title, a row and the expected labels in menu order; an empty string means no
 * menu.
 */
const cases: [string, Partial<MessageRow>, string][] = [
  ['an own text', inChat, '复制 删除 转发 撤回 收藏 多选 引用'],
  ['one that failed', { ...inChat, fail: 1 }, '复制 删除 转发 收藏 多选'],
  ['one on its way', { ...inChat, loading: 1 }, '复制 删除 转发 收藏 多选'],
  ['a friend\'s text', { ...inChat, ...ofOther }, '复制 删除 转发 收藏 多选 引用'],
  ['a video', { ...inChat, format: 3 }, '删除 转发 撤回 收藏 多选 下载 引用'],
  ['a picture that hasn\'t left', { ...inChat, format: 1, fail: 1 }, '删除 多选'],
  ['a voice', { ...inGroup, format: 2 }, '删除 转发 多选 转文字 引用'],
  ['one that still waits', { ...inChat, format: 2, loading: 1 }, '删除 多选'],
  ['a card of the app', { ...inChat, format: 60 }, '删除 转发 撤回 多选 引用'],
  ['one in a group', { ...inGroup, format: 60 }, '删除 转发 多选 引用'],
  ['a person', { ...inChat, format: 14 }, '删除 转发 撤回 多选 引用'],
  ['a call', { ...inChat, ...call }, '删除 多选'],
  ['a red packet', { ...inChat, format: 62 }, ''],
  ['a system notice', { ...inChat, type: 'system', action: '2' }, ''],
  ['what was taken back', { ...inChat, action: '101' }, ''],
]
const names = (entries: ActionName[]) => entries.map(name => MENU_ENTRIES[name].btnName).join(' ')

it.each(cases)('offers the fitting actions for %s', (_, row, entries) => {
  expect(names(menuEntriesFor(row as MessageRow, { isManaging: false, canWrite: true }))).toBe(entries)
})

it('lets group managers recall others\' messages, and hides quoting from muted members', () => {
  const others = { ...inGroup, extra: 2, loading: 1 }
  expect(names(menuEntriesFor(others, { isManaging: true, canWrite: true }))).toContain('撤回')
  expect(names(menuEntriesFor(others, { isManaging: false, canWrite: false }))).toBe('复制 删除 转发 收藏 多选')
})

it('opens the menu beside the message and within the list', () => {
  const list = { top: 50, left: 100, right: 420, bottom: 600 }
  const size = { width: 276, height: 140 }
  // The list is 550 high and the menu 140. For the first message, above gives 60 - 50 - 10 - 140 =
  // -140, so it opens below at 60. The fourth leaves no room on either side, so the menu is
  // centred at (550 - 140) / 2 = 205.
  const expected: [top: number, height: number, side: string][] = [[60, 40, 'below'], [300, 40, 'above'], [560, 40, 'above'], [-100, 900, 'over'], [-300, 380, 'below']]
  for (const [top, height, side] of expected) {
    // These lefts push the menu against both side limits, 10 and 320 - 276 - 10 = 34. At 380 the
    // arrow would be at 264 and is held at 276 - 18 = 258.
    for (const left of [140, 380]) {
      const place = calculateMenuPosition({ top, bottom: top + height, left, right: left + 36 }, list, size)
      expect(place.side).toBe(side)
      expect([place.left >= 0, place.left + size.width <= 320, place.top >= 0, place.top + size.height <= 550]).toEqual([true, true, true, true])
      expect(place.pointer).toBeLessThan(size.width)
    }
  }
})

it('forwards only the fields that a reader needs', () => {
  const row = { ...inChat, ...ofOther, name: '林晓峰', alias: '老林', quote: '{"content":"旧话"}', backMsg: '收回的', title: '{"qt":5}', timestamp: 9 }
  const { format, content } = createChatRecord([row, { ...row, format: 6, content: '{"title":"题","url":"https://a.cn","secret":1}' }], '甲与乙')
  expect(format).toBe(70)
  expect(content).not.toMatch(/老林|旧话|收回的|secret/)
  expect(parseChatRecord(content)).toMatchObject({ titleName: '甲与乙', list: [{ name: '林晓峰', content: '好', sender: 2, timestamp: 9 }, { format: 6 }] })
  // Malformed entries are filled with defaults rather than dropped: null becomes an empty name
  // with format 0, and the string "1" becomes the number 1.
  expect(parseChatRecord('{"titleName":"x","list":[null,{"name":{"a":1},"format":"1"}]}')!.list).toMatchObject([{ name: '', format: 0 }, { name: '', format: 1 }])
  // An oversized record is cut down while parsing, not rejected.
  expect(parseChatRecord(JSON.stringify({ titleName: 'x', list: Array.from({ length: 90_000 }, () => 1) }))!.list.length).toBeLessThan(1000)
  // A record without a title and text that isn't JSON both give undefined.
  expect([parseChatRecord('{"list":[]}'), parseChatRecord('<b>')]).toEqual([undefined, undefined])
  expect(convertForForwarding({ ...inGroup, action: '4', content: '<div>构建&nbsp;失败</div>' }).content).toBe('构建\u00A0失败')
  // The link field comes out under the name url, the one used by the other link message above.
  expect(convertForForwarding({ ...row, format: 6, content: '{"title":"文章","link":"https://a.cn"}' }).content).toBe('{"title":"文章","url":"https://a.cn"}')
})
