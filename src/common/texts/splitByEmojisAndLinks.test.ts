/*
 * Checks how a text is split into plain text, line breaks, emojis, links and telephone numbers.
 * `short` joins the pieces to one string whose brackets show their kind, so a table of strings can
 * cover the cases. HTML in the input must come out as the same plain text.
 */
import type { TextPiece } from './splitByEmojisAndLinks'
import { expect, it } from 'vitest'
import { emojiList } from './emojis'
import { splitByEmojisAndLinks } from './splitByEmojisAndLinks'

/** Formats pieces briefly, with brackets around emojis, links and telephone numbers. */
function short(pieces: TextPiece[]): string {
  return pieces.map((piece) => {
    switch (piece.kind) {
      case 'break': return '⏎'
      case 'face': return `(${piece.code})`
      case 'link': return `<${piece.address}>`
      case 'phone': return `[${piece.text}]`
      default: return piece.text
    }
  }).join('')
}

it.each([
  ['看https://example.com/a?b=1。好', '看<https://example.com/a?b=1>。好'],
  ['到 http://a.cn/b?c. 了吗?', '到 <http://a.cn/b?c>. 了吗?'],
  ['http://a.cn，https://b.cn/x', '<http://a.cn>，<https://b.cn/x>'],
  ['HTTPS://A.CN 13800138000', 'HTTPS://A.CN [13800138000]'],
  ['http://a.cn 13800138000', '<http://a.cn> 13800138000'],
  ['拨+8613800138000或23800138000', '拨[+8613800138000]或23800138000'],
  ['138001380001234', '[13800138000]1234'],
  ['明天见{微笑}\n{ok}{六}', '明天见({微笑})⏎({ok})({六})'],
  ['{{微笑}} {没有} {很长的名字}{哈哈}', '{({微笑})} {没有} {很长的名字}({哈哈})'],
  ['javascript:alert(1) https://!', 'javascript:alert(1) https://!'],
  ['<img src=x onerror=alert(1)>&nbsp;\n', '<img src=x onerror=alert(1)>&nbsp;⏎'],
  ['', ''],
])('splits %j correctly', (text, expected) => {
  expect(short(splitByEmojisAndLinks(text, true))).toBe(expected)
})

it('creates links only on request', () => {
  // `links` is false by default, which leaves the emoji as the only piece besides text.
  expect(short(splitByEmojisAndLinks('http://a.cn {微笑} 13800138000'))).toBe('http://a.cn ({微笑}) 13800138000')
})

it('has a unique code and picture for each of the 72 emojis', () => {
  expect(new Set(emojiList.map(face => face.name)).size).toBe(72)
  expect(new Set(emojiList.map(face => face.url)).size).toBe(72)
})
