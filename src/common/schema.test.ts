/*
 * Runs sample data through the schemas to pin down which input is converted, which falls back to a
 * default and which makes a record disappear. The first two tests share one order schema. `whole`
 * is the result that the first expects and the valid base whose fields the second damages. The
 * other tests use smaller schemas for shipping costs, cut emojis and direction marks.
 */
import type { Infer } from './schema'
import { expect, it } from 'vitest'
import { amount, amountOrZero, flag, id, jsonText, key, list, name, number, oneOfOrDefault, optional, pickFieldsFromJson, record, text, tryParseWithSchema } from './schema'

const order = record({
  id,
  orderNo: key,
  name: text,
  price: amount,
  count: number,
  isPaid: flag,
  state: oneOfOrDefault([0, 1, 2], 0),
  note: optional(text),
  extend: optional(jsonText(record({ direction: number }))),
  parts: list(record({ id })),
})

const whole: Infer<typeof order> = { id: 7, orderNo: '2027010112345678', name: '山地车', price: '0.30', count: 2, isPaid: true, state: 1, note: '轻放', extend: { direction: 1 }, parts: [{ id: 1 }] }

it('parses values in all formats that servers use', () => {
  expect(tryParseWithSchema(order, { id: '7', orderNo: '2027010112345678', name: '山地车', price: '0.30', count: '2', isPaid: 1, state: '1', note: '轻放', extend: '{"direction":"1"}', parts: [{ id: '1' }] })).toEqual(whole)
  // As a number the sum is 0.30000000000000004; rounding to six decimals gives "0.3". The optional
  // `note` and `extend` get no default and are left out.
  expect(tryParseWithSchema(order, { id: 7, orderNo: 12, price: 0.1 + 0.2 })).toEqual({ id: 7, orderNo: '12', name: '', price: '0.3', count: 0, isPaid: false, state: 0, parts: [] })
})

it('drops invalid fields and invalid records, but nothing else', () => {
  // `note` becomes '' and not undefined, because `text` inside `optional` still supplies its own
  // default for an invalid value.
  expect(tryParseWithSchema(order, { ...whole, name: {}, count: 'viele', state: 9, note: [], extend: '{', parts: [null, { id: 'x' }, { id: 2 }] }))
    .toEqual({ ...whole, name: '', count: 0, state: 0, note: '', extend: undefined, parts: [{ id: 2 }] })
  expect(tryParseWithSchema(list(order), [whole, { ...whole, price: 'frei' }, { ...whole, id: undefined }, 'order', null])).toEqual([whole])
  expect(tryParseWithSchema(list(order), null)).toEqual([])
})

it('accepts missing shipping costs, but no missing price', () => {
  const parcel = record({ price: amount, freight: amountOrZero })
  expect([{ price: '5' }, { price: '5', freight: null }, { price: 5, freight: '8' }].map(one => tryParseWithSchema(parcel, one)?.freight)).toEqual(['0', '0', '8'])
  // "frei" isn't missing, so it doesn't count as 0, and the required amount drops the record.
  expect([{ freight: '8' }, { price: '5', freight: 'frei' }].map(one => tryParseWithSchema(parcel, one))).toEqual([undefined, undefined])
})

it('removes incomplete characters', () => {
  expect(tryParseWithSchema(text, '图\uD800片😀')).toBe('图片😀')
  expect(tryParseWithSchema(text, `${'a'.repeat(1999)}😀`)).toBe('a'.repeat(1999))
})

it('removes the marks from a name that would show "gnp.exe" as "exe.png"', () => {
  expect(tryParseWithSchema(name, '\u202Egnp.exe')).toBe('gnp.exe')
  // The list in `url` gives undefined, which `toEqual` treats like a missing field.
  expect(pickFieldsFromJson('{"title":"\u202Egnp.exe","url":["x"]}', { title: 'name', url: 'text', size: 'number' })).toEqual({ title: 'gnp.exe' })
})
