/*
 * Tests the message search against a real test database, both within one chat and counted over all
 * chats. New messages aren't indexed until the index is told to take them in, so the tests run the
 * same searches before, during and after indexing and expect equal results. They also cover
 * recalled and deleted messages and paging.
 */
import type { MessageRow } from '../types'
import type { Database } from '@/db/database'
import { beforeEach, expect, it } from 'vitest'
import { MessageTable } from '@/db/messageTables'
import { insert } from '@/db/queries'
import { deleteMessageId, updateRecall } from '../messages/messages'
import { signInForTest } from '../testAccount'
import { countMatchesPerChat, searchInChat } from './searchMessages'
import { indexNextBatch } from './textIndex'

const PEER = 9
let me = 6000
let lastId = 0
let db: Database

// A new user id for each test gives it an account of its own, so exact counts can be expected.
beforeEach(async () => {
  db = await signInForTest(++me, '李雷')
})

/**
 * `lastId` serves as server id and time, so a message created later is also newer unless `more`
 * says otherwise.
 */
const message = (content: string, more: Partial<MessageRow> = {}): Partial<MessageRow> =>
  ({ messageId: ++lastId, type: 'chat', action: '0', sender: PEER, receiver: me, format: 0, content, timestamp: lastId, ...more })
const store = (...messages: Partial<MessageRow>[]) => insert(MessageTable, messages, db)

/**
 * The loop has no body: the condition itself indexes a batch, until a call reports that nothing is
 * left.
 */
async function indexAll() {
  while (await indexNextBatch(db));
}

const found = async (keyword: string) => (await searchInChat(PEER, 0, keyword)).data.map(({ content }) => content)

/** Checks the search first with half of the messages indexed, then with all. */
async function inHalves(texts: string[], check: () => Promise<void>) {
  const half = texts.length >> 1
  await store(...texts.slice(0, half).map(text => message(text)))
  await indexAll()
  await store(...texts.slice(half).map(text => message(text)))
  await check()
  await indexAll()
  await check()
}

/**
 * Includes near misses: "1000" and "axb" would match if % and _ acted as LIKE wildcards, and "火的虫"
 * has both characters of "火虫" but not side by side.
 */
const TEXTS = ['萤火虫', '火的虫', '100% 好', '1000', 'a_b', 'axb', 'O\'Neil "x"', 'HELLO 世界', '两个\n字', '两个 字', '😀笑', '火虫火萤']

it.each([
  ['火', ['萤火虫', '火的虫', '火虫火萤']],
  ['火虫', ['萤火虫', '火虫火萤']],
  ['萤火虫', ['萤火虫']],
  ['%', ['100% 好']],
  ['_', ['a_b']],
  ['a_b', ['a_b']],
  ['"x"', ['O\'Neil "x"']],
  ['hello', ['HELLO 世界']],
  ['个 字', ['两个 字']],
  ['😀', ['😀笑']],
  ['没有', []],
])('finds %s, indexed or not', async (keyword, expected) => {
  await inHalves(TEXTS, async () => {
    expect((await found(keyword)).sort()).toEqual([...expected].sort())
    expect(await countMatchesPerChat(keyword)).toEqual(expected.length ? [{ type: 'chat', id: PEER, count: expected.length }] : [])
  })
})

it('counts matches per chat without recalled messages', async () => {
  const group = { type: 'group', action: '3', sender: PEER, extra: 3 }
  await store(message('晚饭吃什么'), message('晚饭', { sender: me, receiver: PEER }), message('晚饭', group), message('晚饭', { format: 4 }), message('晚饭', { action: '905' }), message('{"name":"晚饭"}', { type: 'interaction', action: '6' }))
  await store(message('晚饭取消'), message('晚饭推迟'))
  await indexAll()
  // Of the eight messages, four count for the chat: two from the first batch, one of them sent by
  // the user, and both of the second. The group's counts separately; format 4, action 905 and the
  // interaction don't count.
  const all = [{ type: 'chat', id: PEER, count: 4 }, { type: 'group', id: PEER, count: 1 }]
  expect(await countMatchesPerChat('晚饭')).toEqual(all)
  // `lastId` is "晚饭推迟", the last message stored. Recalling it and deleting "晚饭取消" lowers the count
  // from 4 to 2.
  await updateRecall(lastId, '101', PEER)
  const [{ id }] = (await searchInChat(PEER, 0, '取消')).data
  await deleteMessageId(id)
  expect(await countMatchesPerChat('晚饭')).toEqual([{ ...all[0], count: 2 }, all[1]])
  await indexAll()
  expect((await countMatchesPerChat('晚饭'))[0].count).toBe(2)
  expect([await countMatchesPerChat('撤回'), await found('撤回')]).toEqual([[], []])
})

it('continues after the last row even if times are equal or messages arrive meanwhile', async () => {
  // Four messages share each time, so the first page of ten takes times 5 and 4 and three of the
  // four at time 3. The next page must continue within that time.
  await store(...Array.from({ length: 23 }, (_, index) => message(`第${index}顿晚饭`, { timestamp: index >> 2 })))
  await indexAll()
  const seen: string[] = []
  let before: MessageRow | undefined
  for (const expected of [10, 10, 3]) {
    const page = await searchInChat(PEER, 0, '晚饭', { before, limit: 10 })
    expect(page.data).toHaveLength(expected)
    seen.push(...page.data.map(({ content }) => content))
    before = page.data.at(-1)
    // This message is newer than `before`, so it must not appear on the following pages or shift
    // them.
    await store(message('又是晚饭'))
  }
  expect(new Set(seen).size).toBe(23)
})
