import { findEmojiByCode } from './emojis'

/** A part of a text. Texts from other users are rendered from such parts and never as HTML. */
export type TextPiece
  = | { kind: 'text', text: string }
    | { kind: 'break' }
    | { kind: 'face', code: string, url: string }
    | { kind: 'link', text: string, address: string }
    | { kind: 'phone', text: string }

const PLAIN = /(?<break>\n)|(?<face>\{[^{}\n]{1,2}\})/g
/** Matches line breaks, emoji codes and URLs. A URL ends before Chinese text and before punctuation. */
const WITH_LINKS = /(?<break>\n)|(?<face>\{[^{}\n]{1,2}\})|(?<link>https?:\/\/[-\w+&@#/%?=~|!:,.;]*[-\w+&@#/%=~|])/g
const WITH_PHONES = /(?<break>\n)|(?<face>\{[^{}\n]{1,2}\})|(?<phone>\+?(?:86)?0?1\d{10})/g

/** Matches a text that consists only of a mobile number. */
export const phone_pattern = /^\+?(?:86)?0?1\d{10}$/

/**
 * Returns the pattern for splitting a text. If the text contains a URL, telephone numbers aren't linked, because they
 * may be part of it.
 */
function patternFor(text: string, links: boolean): RegExp {
  if (!links)
    return PLAIN
  return text.includes('http') ? WITH_LINKS : WITH_PHONES
}

/**
 * Splits a text at line breaks and at the app's emojis. With `links`, also splits it at URLs or, if it has none, at
 * mobile numbers.
 */
export function splitByEmojisAndLinks(text: string, links = false): TextPiece[] {
  const pieces: TextPiece[] = []
  let done = 0
  for (const match of text.matchAll(patternFor(text, links))) {
    const [found] = match
    const { face, link, phone } = match.groups!
    const emoji = face ? findEmojiByCode(face) : undefined
    if (face && !emoji)
      continue
    if (match.index > done)
      pieces.push({ kind: 'text', text: text.slice(done, match.index) })
    if (emoji)
      pieces.push({ kind: 'face', code: found, url: emoji.url })
    else if (link)
      pieces.push({ kind: 'link', text: found, address: found })
    else if (phone)
      pieces.push({ kind: 'phone', text: found })
    else
      pieces.push({ kind: 'break' })
    done = match.index + found.length
  }
  if (done < text.length)
    pieces.push({ kind: 'text', text: text.slice(done) })
  return pieces
}
