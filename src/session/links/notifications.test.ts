/*
 * Checks that one payload in four encodings gives the same target, and incomplete ones give
 * undefined.
 */
import { expect, it } from 'vitest'
import { parseNotificationPayload } from './notifications'

/**
 * The quotes and backslash make the nested encodings escape twice; the numeric id must come back
 * as text.
 */
const PAYLOAD = { type: '3', id: 42, content: '他说"好"\\' }
const text = JSON.stringify(PAYLOAD)

it.each([
  ['a record', PAYLOAD],
  ['its text', text],
  ['a text within a text', JSON.stringify(text)],
  ['the inside of such a text', JSON.stringify(text).slice(1, -1)],
])('reads the target of a notification from %s', (_, given) => {
  expect(parseNotificationPayload(given)).toEqual({ type: '3', id: '42' })
})

it.each(['{}', '', 'no JSON', '{"type":"3"}', undefined])('ignores the notification payload %j', (given) => {
  expect(parseNotificationPayload(given)).toBeUndefined()
})
