import { removeLoneSurrogates } from '../untrusted'

/** A part of a text; `found` means that it matches the keyword. */
export interface HighlightedPiece {
  text: string
  found: boolean
}

/** Splits a text into matches of a keyword and the rest, ignoring case. */
export function splitByKeyword(text: string, keyword: string): HighlightedPiece[] {
  const lower = text.toLowerCase()
  // A few letters get longer in lower case, which would shift the matches. A text with such a letter is searched
  // case-sensitively.
  const [haystack, needle] = lower.length === text.length ? [lower, keyword.toLowerCase()] : [text, keyword]
  const pieces: HighlightedPiece[] = []
  let done = 0
  for (let at = needle ? haystack.indexOf(needle) : -1; at >= 0; at = haystack.indexOf(needle, done)) {
    if (at > done)
      pieces.push({ text: text.slice(done, at), found: false })
    done = at + needle.length
    pieces.push({ text: text.slice(at, done), found: true })
  }
  if (done < text.length || !pieces.length)
    pieces.push({ text: text.slice(done), found: false })
  return pieces
}

/** About how many characters an excerpt shows before the match; with more, small phones would cut off the match */
const CONTEXT_LENGTH = 6
const MAX_LENGTH = 120

/** Returns at most 120 characters of a text, starting shortly before the first match of the keyword. */
export function excerptAroundKeyword(text: string, keyword: string): string {
  const at = text.toLowerCase().indexOf(keyword.toLowerCase())
  const from = at > CONTEXT_LENGTH * 1.5 ? at - CONTEXT_LENGTH : 0
  return (from ? '…' : '') + removeLoneSurrogates(text.slice(from, from + MAX_LENGTH))
}
