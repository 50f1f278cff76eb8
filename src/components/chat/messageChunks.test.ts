/*
 * Tests `insertMessage` on lists of chunks: sorting by time, then by id; recognising a row whose
 * id or time has changed; and limiting the size of the last chunk. Rows carry only the fields set
 * by `row`, and results are read as ids grouped by chunk.
 */
import type { MessageChunk } from './messageChunks'
import type { MessageWithFile } from '@/data/types'
import { expect, it } from 'vitest'
import { createMessageChunk, insertMessage } from './messageChunks'

const row = (id: number, timestamp: number, more: Partial<MessageWithFile> = {}) => ({ id, messageId: id * 10, uuid: '', timestamp, ...more }) as MessageWithFile
const ids = (chunks: MessageChunk[]) => chunks.map(({ rows }) => rows.map(({ id }) => id))

it('sorts messages by the server\'s time, in whatever order they arrive', () => {
  const older = createMessageChunk([row(1, 100), row(2, 200)])
  const chunks = [older, createMessageChunk([row(3, 300), row(4, 400)])]
  expect(ids(insertMessage(chunks, row(5, 500)))).toEqual([[1, 2], [3, 4, 5]])
  expect(ids(insertMessage(chunks, row(5, 250)))).toEqual([[1, 2, 5], [3, 4]])
  // No chunk starts before 50, so the search gives -1, which is raised to 0: the row goes to the
  // front of the first chunk.
  expect(ids(insertMessage(chunks, row(5, 50)))).toEqual([[5, 1, 2], [3, 4]])
  expect(ids(insertMessage(chunks, row(5, 300)))).toEqual([[1, 2], [3, 5, 4]])
  // Unchanged chunks aren't rendered again.
  expect(insertMessage(chunks, row(5, 500))[0]).toBe(older)
})

it('recognises a message after the server has given it another id and time', () => {
  const sent = row(7, 1000, { uuid: 'a', messageId: 1000 })
  const chunks = insertMessage(insertMessage([], sent), row(8, 1100))
  const [{ key }] = chunks
  const accepted = insertMessage(chunks, { ...sent, messageId: 77, timestamp: 1200 })
  expect(ids(accepted)).toEqual([[8, 7]])
  expect(accepted[0].key).toBe(key)

  // The same `uuid`, but from another sender
  expect(ids(insertMessage(chunks, row(9, 1300, { uuid: 'a', extra: 31 })))).toEqual([[7, 8, 9]])

  // A message that was displayed before it was stored, with a temporary id
  const stored = insertMessage(insertMessage(chunks, row(-90, 2000, { messageId: 90 })), row(9, 2000))
  // Both rows have `messageId` 90 and time 2000, so the second takes the place of the first
  // instead of standing beside it.
  expect(ids(stored)).toEqual([[7, 8, 9]])
})

it('starts a new chunk when the last one is full', () => {
  const chunks = Array.from({ length: 130 }, (_, id) => row(id + 1, id)).reduce(insertMessage, [] as MessageChunk[])
  expect(chunks.map(({ rows }) => rows.length)).toEqual([60, 60, 10])
})
