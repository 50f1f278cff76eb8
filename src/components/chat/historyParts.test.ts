/*
 * Tests how `insertMessage` builds up a run of messages: where a row lands by time and id, how a
 * known row is replaced or moved, and when another part begins. The expectations compare ids part
 * by part, so both the order and the borders between parts count. `insertMessage` returns a new
 * list, which is why several calls can start from the same `parts`.
 */
import type { MessageChunk } from './historyParts'
import type { MessageWithFile } from '@/data/types'
import { expect, it } from 'vitest'
import { createMessageChunk, insertMessage } from './historyParts'

const row = (id: number, timestamp: number, more: Partial<MessageWithFile> = {}) => ({ id, messageId: id * 10, uuid: '', timestamp, ...more }) as MessageWithFile
const ids = (parts: MessageChunk[]) => parts.map(({ rows }) => rows.map(({ id }) => id))

it('sorts messages by the server\'s time, in whatever order they arrive', () => {
  const older = createMessageChunk([row(1, 100), row(2, 200)])
  const parts = [older, createMessageChunk([row(3, 300), row(4, 400)])]
  expect(ids(insertMessage(parts, row(5, 500)))).toEqual([[1, 2], [3, 4, 5]])
  // 250 lies after the start of the first part (100) but before that of the second (300), so the
  // row ends the first.
  expect(ids(insertMessage(parts, row(5, 250)))).toEqual([[1, 2, 5], [3, 4]])
  expect(ids(insertMessage(parts, row(5, 50)))).toEqual([[5, 1, 2], [3, 4]])
  expect(ids(insertMessage(parts, row(5, 300)))).toEqual([[1, 2], [3, 5, 4]])
  // Unchanged parts aren't rendered again.
  expect(insertMessage(parts, row(5, 500))[0]).toBe(older)
})

it('recognises a message after the server has given it another id and time', () => {
  const sent = row(7, 1000, { uuid: 'a', messageId: 1000 })
  const parts = insertMessage(insertMessage([], sent), row(8, 1100))
  const [{ key }] = parts
  const accepted = insertMessage(parts, { ...sent, messageId: 77, timestamp: 1200 })
  // The time changed from 1000 to 1200, so row 7 is taken out and sorted in again behind row 8 at
  // 1100.
  expect(ids(accepted)).toEqual([[8, 7]])
  expect(accepted[0].key).toBe(key)

  // The same `uuid`, but from another sender
  expect(ids(insertMessage(parts, row(9, 1300, { uuid: 'a', extra: 31 })))).toEqual([[7, 8, 9]])

  // A message that was displayed before it was stored, with a temporary id
  const stored = insertMessage(insertMessage(parts, row(-90, 2000, { messageId: 90 })), row(9, 2000))
  expect(ids(stored)).toEqual([[7, 8, 9]])
})

it('starts a new part when the last one is full', () => {
  const parts = Array.from({ length: 130 }, (_, id) => row(id + 1, id)).reduce(insertMessage, [] as MessageChunk[])
  expect(parts.map(({ rows }) => rows.length)).toEqual([60, 60, 10])
})
