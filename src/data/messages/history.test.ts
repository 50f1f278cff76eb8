/*
 * Tests reading, confirming, marking as read, recalling and deleting messages against the database
 * of a test account that changes with every test. The helpers build rows with rising ids and
 * times, `store` writes them, and `contents` joins their texts so that one short string shows both
 * which messages came back and in what order. History pages are newest first, so such a string
 * reads backwards in time.
 */
import type { MessageRow } from '../types'
import { beforeEach, expect, it } from 'vitest'
import { MessageTable } from '@/db/messageTables'
import { insert, select } from '@/db/queries'
import { isOwnMessage } from '../people/authors'
import { signInForTest } from '../testAccount'
import { GetAllMessageList, GetMessageByGroup, GetMessageDate, GetMessageDateID, GetMessageList } from './history'
import { assembleMessage } from './messageRow'
import { clearaction, clearMessages, deleteMessage, insertFile, insertMessage, updateMessageId, updateRecall } from './messages'
import { findReadListByMsgId, setReadCount, updateUnRead, updateUnReads } from './readReceipts'

let me = 2000
let lastId = 0
/**
 * The peer and the group share a number on purpose: only type and action can keep their chats
 * apart.
 */
const PEER = 9
const GROUP = 9

beforeEach(async () => {
  await signInForTest(++me, '李雷')
})

type Message = Partial<MessageRow>
/**
 * `messageId` is evaluated first, so the default `timestamp` gets the same new number and later
 * calls make newer messages. Fields in `more` override both.
 */
const chat = (content: string, more: Message = {}): Message => ({ messageId: ++lastId, type: 'chat', action: '0', sender: PEER, receiver: me, format: 0, unread: 1, content, timestamp: lastId, ...more })
/**
 * In group messages `sender` holds the group, and `extra` the member who wrote the text.
 */
const group = (content: string, more: Message = {}): Message => chat(content, { type: 'group', action: '3', sender: GROUP, extra: 31, ...more })
/**
 * This object is created once, while `me` changes before each test, so 0 is a placeholder that
 * `store` replaces with the current id.
 */
const own = { sender: 0, receiver: PEER }
const store = (...messages: Message[]) => insert(MessageTable, messages.map(message => message.sender === 0 ? { ...message, sender: me } : message))
const contents = (rows: Message[]) => rows.map(({ content }) => content).join('')

it('pages through a chat in both directions by server time', async () => {
  // Three messages share the time 3, so their order depends on the local id. The first page ends
  // between them, at "d"; paging by time alone would skip or repeat "c".
  await store(chat('c', { timestamp: 3 }), chat('a', { timestamp: 1, ...own }), chat('b', { timestamp: 2 }), chat('d', { timestamp: 3 }), chat('e', { timestamp: 3 }))
  await store(group('x'), chat('y', { sender: 8 }), chat('z', { type: 'official', action: '200' }))
  const first = await GetMessageList(PEER, 0, { limit: 2 })
  const second = await GetMessageList(PEER, 0, { limit: 2, before: first.data.at(-1) })
  const last = await GetMessageList(PEER, 0, { limit: 2, before: second.data.at(-1) })
  expect([first, second, last].map(({ data, hasMore: more }) => `${contents(data)} ${more}`)).toEqual(['ed true', 'cb true', 'a false'])
  // With `after`, the page holds the messages closest to "a", which are b, c and d, still returned
  // newest first. "e" is left over, hence `true`.
  const newer = await GetMessageList(PEER, 0, { limit: 3, after: last.data[0] })
  expect(`${contents(newer.data)} ${newer.hasMore}`).toBe('dcb true')
  expect(contents((await GetMessageList(GROUP, 3)).data)).toBe('x')
})

// `%` and `_` are wildcards in LIKE: unescaped, `100%` would also find "1000", and `a_b` also
// "axb". The last row shows that case is ignored.
it.each([
  ['100%', ['100%']],
  ['a_b', ['a_b']],
  [`O'Neil`, [`O'Neil`]],
  ['\\', ['c\\d']],
  ['o\'n', [`O'Neil`]],
])('finds %s and nothing else', async (keyword, expected) => {
  const texts = ['100%', '1000', 'a_b', 'axb', `O'Neil`, 'ONeil', 'c\\d']
  // The extra message contains all the keywords but has format 1, so it would turn up in each case
  // if the format filter were ignored.
  await store(...texts.map(text => chat(text)), chat('100% a_b O\'Neil \\', { format: 1 }))
  expect((await GetAllMessageList(PEER, 0, { keyword, format: 0 })).map(({ content }) => content)).toEqual(expected)
})

it('filters a group by member, format and own text', async () => {
  await store(group('a'), group('b', { extra: 32 }), group('c', { format: 1 }), group('d', { action: '302' }), group('e'))
  // "b" is by another member, and "d" has an action that doesn't count as written text.
  expect(contents((await GetMessageByGroup(GROUP, { author: 31 })).data)).toBe('eca')
  expect(contents((await GetMessageByGroup(GROUP, { author: '31', format: 0, limit: 1 })).data)).toBe('e')
})

it('groups messages by the device\'s calendar days', async () => {
  // Months count from 0, so 4 is May. The times are local, which keeps 00:30 and 23:30 on the same
  // day in any time zone.
  const at = (day: number, hour: number) => ({ timestamp: new Date(2024, 4, day, hour, 30).getTime() })
  // "d" falls on 4 May, but its action differs from that of the chat, so this day must not be
  // listed.
  await store(chat('a', at(1, 0)), chat('b', at(1, 23)), chat('c', at(3, 0)), chat('d', { ...at(4, 1), action: '901' }))
  expect(await GetMessageDate(PEER, 0)).toEqual(['2024-05-03', '2024-05-01'])
  expect((await GetMessageDateID(PEER, 0, '2024-05-01'))?.content).toBe('a')
  expect(await GetMessageDate(8, 0)).toEqual([])
})

it('confirms a sent message even if a copy has arrived before the response', async () => {
  const file = await insertFile({ uuid: 'u', content: '/files/1.png' })
  const pending = await Promise.all(['a', 'b'].map(content => assembleMessage({ action: '0', sender: me, receiver: PEER, content, appendixId: file }, 1)))
  const ids = await Promise.all(pending.map(row => insertMessage(row)))
  // Both messages are assembled and inserted concurrently, yet each must get a row of its own.
  expect(new Set(ids).size).toBe(2)
  await store(chat('a', { messageId: 500_000, ...own }))
  // The copy already holds the server id 500,000. Afterwards only the two pending rows may remain:
  // the confirmed one keeps its local id and attachment, and takes over the server's id and time.
  await updateMessageId(500_000, ids[0], 77)
  const { data } = await GetMessageList(PEER, 0)
  expect(data.map(({ id }) => id).sort()).toEqual(ids)
  expect(data.find(({ id }) => id === ids[0])).toMatchObject({ messageId: 500_000, timestamp: 77, loading: 0, Chatappendixscontent: '/files/1.png' })
})

it('keeps unsent messages at the end even if the server\'s clock is ahead', async () => {
  const ids: number[] = []
  for (const content of ['a', 'b', 'c'])
    ids.push(await insertMessage(await assembleMessage({ action: '0', sender: me, receiver: PEER, content, timestamp: 1000 + ids.length }, 1)))
  const [, b, c] = (await select(MessageTable)).map(({ messageId }) => messageId)
  // This message is also marked as loading, but it comes from the peer, so confirming "a" must not
  // move it.
  await store(chat('x', { timestamp: 1500, loading: 1 }))
  // "a" jumps from 1000 to 9000, past "b" and "c" at 1001 and 1002. These two have to move behind
  // it, and their ids are returned.
  expect((await updateMessageId(500_000, ids[0], 9000)).sort()).toEqual([b, c])
  expect(contents((await GetMessageList(PEER, 0)).data)).toBe('cbax')
  expect(await updateMessageId(500_001, ids[1], 9500)).toEqual([c])
  expect(await updateMessageId(500_002, ids[2], 9600)).toEqual([])
  expect(contents((await GetMessageList(PEER, 0)).data)).toBe('cbax')
})

it('counts each reader of a message once', async () => {
  await store(chat('a'), chat('b', own), group('c', { extra: me }), group('d'))
  const [fromPeer, toPeer, mine, others] = (await select(MessageTable)).map(({ messageId }) => messageId)
  // Writes each message as its unread flag followed by its read count, with negative counts shown
  // as 0: "10" is unread with no readers.
  const state = async () => (await select(MessageTable)).map(({ unread, readCount }) => `${unread}${Math.max(readCount, 0)}`).join(' ')

  // Of the three ids, only the user's own message to this peer may change, so "00" appears in
  // second place alone.
  await updateUnRead([fromPeer, toPeer, mine], 5, PEER)
  expect(await state()).toBe('10 00 10 10')
  await store({ ...(await select(MessageTable, { messageId: mine }))[0], readCount: 0 })
  // Reader 31 reports twice and 32 comes as a string, so the count must end at 2, not 3.
  for (const reader of [31, 31, '32'])
    await setReadCount([fromPeer, mine, others], reader, GROUP, 6)
  const [read] = await select(MessageTable, { messageId: mine })
  expect(read).toMatchObject({ unread: 0, readCount: 2, ageBegineTime: 6 })
  expect(await findReadListByMsgId(read.id)).toMatchObject([{ uid: 31 }, { uid: 32 }])

  // Returns just the messages that were still unread, which is why repeating the call for the peer
  // gives an empty list.
  expect(await updateUnReads(GROUP, 3)).toEqual([{ messageId: others, extra: 31 }])
  expect(await updateUnReads(PEER, 0)).toEqual([{ messageId: fromPeer, extra: -1 }])
  expect(await updateUnReads(PEER, 0)).toEqual([])
})

it('allows only the author or the group to recall a message', async () => {
  await store(chat('a'), chat('b', own), group('c', { format: 1 }))
  const [a, b, c] = (await select(MessageTable)).map(({ messageId }) => messageId)
  // In order: the peer tries the user's message, a group tries a private message, and a different
  // group tries "c"; all three are refused. The next two are allowed, and repeating the last one
  // changes nothing.
  const recalled = [
    await updateRecall(b, '101', PEER),
    await updateRecall(a, '310', GROUP),
    await updateRecall(c, '310', 8),
    await updateRecall(a, '101', String(PEER)),
    await updateRecall(c, '310', GROUP),
    await updateRecall(c, '310', GROUP),
  ]
  expect(recalled).toEqual([[], [], [], [a], [c], []])
  // The original text and format move to `backMsg` and `backFormat`, while a plain notice takes
  // their place.
  expect(await select(MessageTable, { messageId: c })).toMatchObject([{ content: '撤回了一条消息', format: 0, backMsg: 'c', backFormat: 1 }])
})

it('removes recalled messages from replies, without mixing up robots and users', async () => {
  // The robot's number equals the user's id here, so `extra` alone would make this look like the
  // user's own message.
  const robot = group('明天晴', { action: '4', extra: me })
  const answer = (quoted: Message) => group('好', { quote: JSON.stringify(quoted) })
  const answers = [answer(robot), answer(group('别的'))]
  await store(robot, ...answers)
  // The result also names the reply whose quote was changed, but not the one that quotes something
  // else.
  expect(await updateRecall(robot.messageId!, '310', GROUP)).toEqual([robot.messageId, answers[0].messageId])
  const [recalled, first, second] = await select(MessageTable)
  expect(isOwnMessage(recalled)).toBe(false)
  expect(first.quote).not.toContain('明天晴')
  expect(second.quote).toContain('别的')
})

it('deletes one chat, or old messages of all groups', async () => {
  const old = { timestamp: Date.now() - 61 * 86_400_000 }
  const recent = { timestamp: Date.now() - 11 * 86_400_000 }
  // The clean-up should remove only "c", a group message 61 days old, and "e", whose action is
  // 311, at 11 days. "a" is just as old as "c" but private, and "f" is as old as "e" but has
  // another action.
  await store(chat('a', old), chat('b', own), group('c', old), group('d', recent), group('e', { ...recent, action: '311' }), group('f', { ...recent, action: '304' }), chat('g', { sender: 8 }))
  await clearMessages()
  await clearaction()
  expect(contents(await select(MessageTable))).toBe('abdfg')
  // Removes both directions of the private chat, while the group with the same number and the chat
  // with 8 stay.
  await deleteMessage(PEER, 0)
  expect(contents(await select(MessageTable))).toBe('dfg')
  await deleteMessage(GROUP, '3')
  expect(contents(await select(MessageTable))).toBe('g')
})
