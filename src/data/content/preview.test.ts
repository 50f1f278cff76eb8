/*
 * Checks the one-line previews that `lastMessage` builds, by joining its pieces into a plain
 * string and comparing that with the expected one. The signed-in user and the alias set before
 * each test decide whether an author appears as 您, by alias or by name. Small builders fill in a
 * complete row, so that a case states just what differs from it.
 */
import type { ConversationRow, MessageRow } from '../types'
import { beforeEach, expect, it } from 'vitest'
import { useUser } from '@/store/user'
import { signInForTest } from '../testAccount'
import { lastMessage } from './preview'

const ME = 4000
const PEER = 9

beforeEach(async () => {
  await signInForTest(ME, '李雷')
  useUser().aliasMap = { [PEER]: '同事' }
})

type Row = Partial<ConversationRow>
/**
 * Non-breaking spaces become underscores, so the gap before details reads as `__` in expected
 * strings.
 */
const line = (row: Row | Partial<MessageRow>) => lastMessage(row as ConversationRow)
  .map(piece => piece.kind === 'face' ? piece.code : piece.kind === 'break' ? '⏎' : piece.text)
  .join('')
  .replaceAll('\u00A0', '_')
/**
 * Overrides come last and win. The key `Messagesaction` makes `lastMessage` treat the row as a
 * chat, with badge and latest message.
 */
const chat = (row: Row): Row => ({ type: 'chat', sender: PEER, name: '韩梅梅', badge: 0, Messagesaction: '0', Messagessender: PEER, Messagesname: '韩梅梅', format: 0, content: '你好', ...row })
/**
 * Here `extra` decides the author: with ME in it the preview says 您, although `Messagessender` is
 * still PEER.
 */
const group = (row: Row): Row => chat({ type: 'group', name: '羽毛球', Messagesaction: '3', extra: 31, title: '{"name":"小明"}', Messagesname: '小明', ...row })
const mine: Row = { Messagessender: ME, Messagesname: '李雷' }
const json = (content: object) => JSON.stringify(content)

// An unread count replaces details: with badge 2 and format 5 the address is dropped, leaving
// `[2条]您：[位置]`, while badge 0 keeps it after the gap.
it.each<[string, Row]>([
  ['同事：你好', chat({})],
  ['[3条]同事：[图片]', chat({ badge: 3, format: 1, content: '{}' })],
  ['您：[位置]__人民路1号', chat({ ...mine, format: 5, content: json({ address: '人民路1号' }) })],
  ['[2条]您：[位置]', chat({ ...mine, badge: 2, format: 5, content: json({ address: '人民路1号' }) })],
  ['李雷：我不是你', chat({ sender: 8, Messagessender: 8, name: '李雷', Messagesname: '李雷', content: '我不是你' })],
  ['小明：早', group({ content: '早' })],
  ['您：早', group({ extra: ME, content: '早' })],
  ['同事：__撤回了一条消息', chat({ Messagesaction: '101', content: '撤回了一条消息' })],
  ['同事：[语音通话]__00:01:05', chat({ Messagesaction: '905', callTime: '00:01:05', content: json({ text: '通话结束', type: 'voice' }) })],
  ['同事：[视频通话]__未接电话', chat({ Messagesaction: '901', callTime: '', content: json({ text: '未接电话', type: 'video' }) })],
  ['说点什么吧', group({ Messagesaction: '300', badge: 4, content: '您已加入群聊' })],
  ['说点什么吧', chat({ content: null, Messagesname: null, Messagessender: null })],
  ['小明退出群聊', group({ Messagesaction: '302', content: '<span class="text-blue">小明</span>退出群聊<br/>' })],
  ['系统通知_转账', chat({ type: 'system', Messagesaction: '2', content: '系统通知&nbsp;转账' })],
  ['小明：日报 来了', group({ Messagesaction: '4', content: '日报<br/>来了' })],
  ['小红评论了你', chat({ type: 'interaction', Messagesaction: '6', content: json({ type: 3, childType: 30, businessContent: json({ sendUserName: '小红' }) }) })],
  ['你领取了自己的红包, 你的红包已被领完', chat({ format: 63, content: json({ sendUId: ME, getUid: String(ME), isOver: 1 }) })],
  ['[1条]一篇好文', chat({ badge: 1, format: 6, content: json({ title: '一篇好文' }) })],
  // Texts from other users aren't interpreted as markup, and unreadable contents cause no error.
  ['同事：<b>{微笑}</b> {json} 好', chat({ content: '<b>{微笑}</b> {json}\n好' })],
  ['同事：[文件]', chat({ format: 4, content: '{"name":' })],
  ['同事：[暂不支持的消息]', chat({ format: 999, content: '{"a":1}' })],
  ['同事：新的', chat({ format: 999, content: '新的' })],
  ['[文章]', chat({ format: 7, content: 'null', title: '{' })],
])('previews %s', (expected, row) => {
  expect(line(row)).toBe(expected)
})

// The name belongs to the plain part, which is never split into emojis, so `{微笑}` stays text
// there.
it('shows emojis in messages but not in names', () => {
  const pieces = lastMessage(group({ title: '{"name":"[小]{微笑}"}', content: '早{微笑}' }) as ConversationRow)
  expect(pieces.map(piece => piece.kind === 'face' ? piece.kind : 'text' in piece && piece.text)).toEqual(['[小]{微笑}：', '早', 'face'])
})

it('names the author of a quoted message', () => {
  // Without `Messagesaction` the row's own `action` and `sender` are read, and no count is added.
  const quoted = { type: 'chat', action: '0', sender: ME, receiver: PEER, name: '李雷', format: 0, content: '几点' }
  expect(line(quoted)).toBe('您：几点')
})
