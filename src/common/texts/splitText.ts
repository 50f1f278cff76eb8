import { findEmoji } from './emojis'

/** The parts from which texts of other users are rendered; never HTML */
export type TextPiece
  = | { kind: 'text', text: string }
    | { kind: 'break' }
    | { kind: 'face', code: string, url: string }
    | { kind: 'link', text: string, address: string }
    | { kind: 'phone', text: string }

const PLAIN = /(?<break>\n)|(?<face>\{[^{}\n]{1,2}\})/g
/** URLs end before Chinese text and before punctuation. */
const WITH_LINKS = /(?<break>\n)|(?<face>\{[^{}\n]{1,2}\})|(?<link>https?:\/\/[-\w+&@#/%?=~|!:,.;]*[-\w+&@#/%=~|])/g
const WITH_PHONES = /(?<break>\n)|(?<face>\{[^{}\n]{1,2}\})|(?<phone>\+?(?:86)?0?1\d{10})/g

/** Matches a text that consists only of a mobile number. */
export const phone_pattern = /^\+?(?:86)?0?1\d{10}$/

/** Telephone numbers aren't linked if the text contains a URL, because they are often part of it. */
function patternFor(text: string, links: boolean): RegExp {
  if (!links)
    return PLAIN
  return text.includes('http') ? WITH_LINKS : WITH_PHONES
}

export function splitText(text: string, links = false): TextPiece[] {
  const pieces: TextPiece[] = []
  let done = 0
  for (const match of text.matchAll(patternFor(text, links))) {
    const [found] = match
    const { face, link, phone } = match.groups!
    const known = face ? findEmoji(face) : undefined
    if (face && !known)
      continue
    if (match.index > done)
      pieces.push({ kind: 'text', text: text.slice(done, match.index) })
    if (known)
      pieces.push({ kind: 'face', code: found, url: known.url })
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
