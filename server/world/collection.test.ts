import { appendFileSync, mkdtempSync, readFileSync, renameSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, it, vi } from 'vitest'
import { clearWorld, closeJournal, defineCollection, loadWorldIfSaved, persistWorldAndChanges } from './collection'

vi.mock(import('node:fs'), async (original) => {
  const fs = await original()
  return { ...fs, writeFileSync: vi.fn(fs.writeFileSync) }
})

interface Note { id: number, owner: number, text: string }

const notes = defineCollection<Note>('notes')
const letters = defineCollection<{ id: number, owner: number, text: string, packet: { content: unknown } }>('letters')
const notesOf = notes.index(note => note.owner)
const notesWithLetter = notes.indexByEach(({ text }) => [...text])

afterEach(closeJournal)

it('keeps every change after a crash, and never reuses an id', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'world-'))
  persistWorldAndChanges(folder)
  const first = notes.add({ owner: 1, text: 'a' })
  const second = notes.add({ owner: 1, text: 'b' })
  notes.change(first.id, { owner: 2, text: '第二行\n' })
  notes.remove(second.id)
  await Promise.resolve()
  appendFileSync(join(folder, 'journal.jsonl'), '["notes",{"id":9,"own')

  closeJournal()
  clearWorld()
  expect(loadWorldIfSaved(folder)).toBe(true)
  persistWorldAndChanges(folder)
  expect(notes.all()).toEqual([{ id: first.id, owner: 2, text: '第二行\n' }])
  expect([notesOf(1), notesOf(2)].map(list => list.length)).toEqual([0, 1])

  expect(notes.add({ owner: 1, text: 'c' }).id).toBe(second.id + 1)
  await Promise.resolve()
  expect(readFileSync(join(folder, 'journal.jsonl'), 'utf8')).not.toContain('"own\n')
})

it('keeps the order of lists over a restart, whatever was changed', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'world-'))
  clearWorld()
  persistWorldAndChanges(folder)
  const [first, , third] = ['a', 'b', 'c'].map(text => notes.add({ owner: 1, text }))
  notes.change(first.id, { text: 'A' })
  notes.remove(third.id)
  const texts = () => [notes.all(), notesOf(1)].map(list => list.map(({ text }) => text).join(''))
  expect(texts()).toEqual(['Ab', 'Ab'])
  closeJournal()
  clearWorld()
  loadWorldIfSaved(folder)
  expect(texts()).toEqual(['Ab', 'Ab'])
})

it('finds records by each of their keys, whatever was changed', () => {
  clearWorld()
  const counts = () => ['a', 'b', 'c'].map(letter => notesWithLetter(letter).length)
  const [first, second] = ['ab', 'bc'].map(text => notes.add({ owner: 1, text }))
  expect(counts()).toEqual([1, 2, 1])
  notes.change(first.id, { text: 'c' })
  expect(counts()).toEqual([0, 1, 2])
  notes.remove(second.id)
  expect(counts()).toEqual([0, 0, 1])
})

it('writes nothing more once another server has replaced the journal', () => {
  const folder = mkdtempSync(join(tmpdir(), 'world-'))
  persistWorldAndChanges(folder)
  const file = join(folder, 'journal.jsonl')
  writeFileSync(`${file}.new`, '')
  renameSync(`${file}.new`, file)
  notes.add({ owner: 1, text: 'a' })
  expect(closeJournal).toThrow('another server')
})

it('loads the new world after a restart when the old one was cleared', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'world-'))
  persistWorldAndChanges(folder)
  notes.add({ owner: 1, text: 'old' })
  notes.add({ owner: 1, text: 'old'.repeat(1_000_000) })
  clearWorld()
  const fresh = notes.add({ owner: 2, text: 'new' })
  await Promise.resolve()
  closeJournal()
  clearWorld()
  loadWorldIfSaved(folder)
  expect(notes.all()).toEqual([fresh])
})

it('stores a long text once, however many records contain it', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'world-'))
  const size = () => statSync(join(folder, 'journal.jsonl')).size
  clearWorld()
  persistWorldAndChanges(folder)
  const [text, other] = ['海'.repeat(200_000), '山'.repeat(2000)]
  for (let owner = 0; owner < 3000; owner++)
    letters.add({ owner, text: other, packet: { content: text } })
  const all = letters.all()
  // A number in the field of a text must not be mistaken for a reference to a shared text.
  const odd = letters.add({ owner: 0, text: '1', packet: { content: 1 } })
  letters.change(odd.id, { owner: 1 })
  await Promise.resolve()
  expect(size()).toBeLessThan(2_000_000)

  for (const again of [closeJournal, () => persistWorldAndChanges(folder)]) {
    again()
    closeJournal()
    clearWorld()
    loadWorldIfSaved(folder)
    expect(size()).toBeLessThan(2_000_000)
    expect(letters.all()).toEqual([...all, { ...odd, owner: 1 }])
  }
})

it('survives a full disk, and writes the missing changes as soon as there is space', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  const folder = mkdtempSync(join(tmpdir(), 'world-'))
  clearWorld()
  persistWorldAndChanges(folder)
  notes.add({ owner: 1, text: 'a' })
  await Promise.resolve()
  vi.mocked(writeFileSync).mockImplementationOnce((file, text) => {
    appendFileSync(file as number, String(text).slice(0, 20))
    throw new Error('ENOSPC')
  })
  notes.add({ owner: 1, text: 'b' })
  await Promise.resolve()
  notes.add({ owner: 1, text: 'c' })
  vi.runAllTimers()
  vi.useRealTimers()
  closeJournal()
  clearWorld()
  loadWorldIfSaved(folder)
  expect(notes.all().map(({ text }) => text)).toEqual(['a', 'b', 'c'])
})
