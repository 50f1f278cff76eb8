import { expect, it } from 'vitest'
import { contentOf } from './ask'

const PICTURE = { thumb: 'a.jpg', ow: 100, oh: 150 }
const ARTICLE = { format: 6, title: '周末', content: '两天一夜', image: 'b.jpg', link: 'https://example.com' }

it.each([
  ['a plain answer', { format: 0, content: '你好' }, '你好'],
  ['one whose numbers are texts', { format: '0' as never, content: 42 }, '42'],
  ['a picture as the answer to a text', { format: 1, content: JSON.stringify(PICTURE) }, JSON.stringify(PICTURE)],
  ['an article of the menu', ARTICLE, JSON.stringify(ARTICLE)],
])('keeps of %s what is shown', (_, answer, content) => {
  expect(contentOf(answer)).toBe(content)
})
