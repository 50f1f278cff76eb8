/*
 * Checks the readers that turn foreign data into typed records. One description, `order`, combines
 * most kinds of fields, and the tests feed it values in other notations, damaged values and
 * missing ones. They pin down which failures cost a field and which cost the record.
 */
import type { Read } from './read'
import { expect, it } from 'vitest'
import { extraSum, flag, id, json, key, list, maybe, name, number, oneOf, read, readFields, record, sum, text } from './read'

const order = record({
  id,
  orderNo: key,
  name: text,
  price: sum,
  count: number,
  isPaid: flag,
  state: oneOf([0, 1, 2], 0),
  note: maybe(text),
  extend: maybe(json(record({ direction: number }))),
  parts: list(record({ id })),
})

/**
 * The annotation also lets the compiler check the type that follows from the description.
 */
const whole: Read<typeof order> = { id: 7, orderNo: '2027010112345678', name: '山地车', price: '0.30', count: 2, isPaid: true, state: 1, note: '轻放', extend: { direction: 1 }, parts: [{ id: 1 }] }

it('reads the same in whatever way a server writes it', () => {
  expect(read(order, { id: '7', orderNo: '2027010112345678', name: '山地车', price: '0.30', count: '2', isPaid: 1, state: '1', note: '轻放', extend: '{"direction":"1"}', parts: [{ id: '1' }] })).toEqual(whole)
  // Only `id`, `orderNo` and `price` are required here. The sum 0.30000000000000004 is rounded to
  // six decimals, which gives 0.3.
  expect(read(order, { id: 7, orderNo: 12, price: 0.1 + 0.2 })).toEqual({ id: 7, orderNo: '12', name: '', price: '0.3', count: 0, isPaid: false, state: 0, parts: [] })
})

it('lets an odd field cost that field, and an odd record that record', () => {
  // `note` is present but no text, so it falls back to ''; `extend` has no fallback and becomes
  // undefined, which an optional field may be.
  expect(read(order, { ...whole, name: {}, count: 'viele', state: 9, note: [], extend: '{', parts: [null, { id: 'x' }, { id: 2 }] }))
    .toEqual({ ...whole, name: '', count: 0, state: 0, note: '', extend: undefined, parts: [{ id: 2 }] })
  expect(read(list(order), [whole, { ...whole, price: 'frei' }, { ...whole, id: undefined }, 'order', null])).toEqual([whole])
  expect(read(list(order), null)).toEqual([])
})

it('takes a missing freight for none, and no other price', () => {
  const parcel = record({ price: sum, freight: extraSum })
  // Only null and undefined count as 0; "frei" is a value that can't be read, so it costs the
  // record.
  expect([{ price: '5' }, { price: '5', freight: null }, { price: 5, freight: '8' }].map(one => read(parcel, one)?.freight)).toEqual(['0', '0', '8'])
  expect([{ freight: '8' }, { price: '5', freight: 'frei' }].map(one => read(parcel, one))).toEqual([undefined, undefined])
})

it('leaves no half character behind, neither a foreign one nor its own cut', () => {
  expect(read(text, '图\uD800片😀')).toBe('图片😀')
  // The emoji takes two UTF-16 units, the 2000th and 2001st. A cut between them leaves half of it,
  // which is removed too.
  expect(read(text, `${'a'.repeat(1999)}😀`)).toBe('a'.repeat(1999))
})

it('removes the marks from a name that would show "gnp.exe" as "exe.png"', () => {
  expect(read(name, '\u202Egnp.exe')).toBe('gnp.exe')
  // `toEqual` ignores the undefined `url` and `size`.
  expect(readFields('{"title":"\u202Egnp.exe","url":["x"]}', { title: 'name', url: 'text', size: 'number' })).toEqual({ title: 'gnp.exe' })
})
