/*
 * Tests `putIn` with bare rows: it has to sort them by time and id, know a row again under a
 * changed id, and open another part once the last is full.
 */
import type { HistoryPart } from './parts'
import type { MessageWithFile } from '@/data/types'
import { expect, it } from 'vitest'
import { newPart, putIn } from './parts'

const row = (id: number, timestamp: number, more: Partial<MessageWithFile> = {}) => ({ id, messageId: id * 10, uuid: '', timestamp, ...more }) as MessageWithFile
const ids = (parts: HistoryPart[]) => parts.map(({ rows }) => rows.map(({ id }) => id))

it('keeps messages in the order of the server\'s time, however they come', () => {
  const older = newPart([row(1, 100), row(2, 200)])
  const parts = [older, newPart([row(3, 300), row(4, 400)])]
  expect(ids(putIn(parts, row(5, 500)))).toEqual([[1, 2], [3, 4, 5]])
  expect(ids(putIn(parts, row(5, 250)))).toEqual([[1, 2, 5], [3, 4]])
  expect(ids(putIn(parts, row(5, 50)))).toEqual([[5, 1, 2], [3, 4]])
  // The times of 3 and 5 are equal, so the ids decide: 5 goes behind 3, and still before 4 at 400.
  expect(ids(putIn(parts, row(5, 300)))).toEqual([[1, 2], [3, 5, 4]])
  // What isn't concerned isn't drawn again.
  expect(putIn(parts, row(5, 500))[0]).toBe(older)
})

it('knows a message again when the server has named and timed it', () => {
  const sent = row(7, 1000, { uuid: 'a', messageId: 1000 })
  const parts = putIn(putIn([], sent), row(8, 1100))
  const [{ key }] = parts
  const accepted = putIn(parts, { ...sent, messageId: 77, timestamp: 1200 })
  expect(ids(accepted)).toEqual([[8, 7]])
  // The part gives up row 7 and takes it back, yet keeps its key.
  expect(accepted[0].key).toBe(key)

  // The same name, given by somebody else
  expect(ids(putIn(parts, row(9, 1300, { uuid: 'a', extra: 31 })))).toEqual([[7, 8, 9]])

  // Shown before it was stored, under a number of its own
  const stored = putIn(putIn(parts, row(-90, 2000, { messageId: 90 })), row(9, 2000))
  expect(ids(stored)).toEqual([[7, 8, 9]])
})

it('begins a new part when the last one is full', () => {
  // Times rise from 0 to 129, so each row is newer than the one before. The 61st and the 121st
  // find the last part full and open another; an older row would still be put into a full one.
  const parts = Array.from({ length: 130 }, (_, id) => row(id + 1, id)).reduce(putIn, [] as HistoryPart[])
  expect(parts.map(({ rows }) => rows.length)).toEqual([60, 60, 10])
})
