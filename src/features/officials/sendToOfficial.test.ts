/*
 * Checks the text as which replies of official accounts are stored, whether plain or a card with
 * its fields inside or beside `content`.
 */
import { expect, it } from 'vitest'
import { serializeReplyFromOfficial } from './sendToOfficial'

const PICTURE = { thumb: 'a.jpg', ow: 100, oh: 150 }
/**
 * `content` isn't JSON here, so the whole answer has to be serialized.
 */
const ARTICLE = { format: 6, title: '周末', content: '两天一夜', image: 'b.jpg', link: 'https://example.com' }

it.each([
  ['a plain reply', { format: 0, content: '你好' }, '你好'],
  ['a reply with numbers as texts', { format: '0' as never, content: 42 }, '42'],
  ['a picture sent in reply to a text', { format: 1, content: JSON.stringify(PICTURE) }, JSON.stringify(PICTURE)],
  ['an article opened from the menu', ARTICLE, JSON.stringify(ARTICLE)],
])('stores the displayed content of %s', (_, answer, content) => {
  expect(serializeReplyFromOfficial(answer)).toBe(content)
})
