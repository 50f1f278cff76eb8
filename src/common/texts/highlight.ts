/** A part of a text; `found` marks matches of the keyword. */
export interface HighlightedPiece {
  text: string
  found: boolean
}

/** Splits a text into matches of a keyword and the rest, ignoring case. */
export function splitByKeyword(text: string, keyword: string): HighlightedPiece[] {
  const lower = text.toLowerCase()
  // Some characters change their length in lower case, which would shift the matches: then the case must be the same.
  const [searched, wanted] = lower.length === text.length ? [lower, keyword.toLowerCase()] : [text, keyword]
  const pieces: HighlightedPiece[] = []
  let done = 0
  for (let at = wanted ? searched.indexOf(wanted) : -1; at >= 0; at = searched.indexOf(wanted, done)) {
    if (at > done)
      pieces.push({ text: text.slice(done, at), found: false })
    done = at + wanted.length
    pieces.push({ text: text.slice(at, done), found: true })
  }
  if (done < text.length || !pieces.length)
    pieces.push({ text: text.slice(done), found: false })
  return pieces
}

/** Characters shown before the match, few enough for it to be visible on small phones */
const CONTEXT_LENGTH = 6
const MAX_LENGTH = 120

/** Returns the part of a long text around the first match. */
export function excerptAroundKeyword(text: string, keyword: string): string {
  const at = text.toLowerCase().indexOf(keyword.toLowerCase())
  const from = at > CONTEXT_LENGTH * 1.5 ? at - CONTEXT_LENGTH : 0
  return (from ? '…' : '') + text.slice(from, from + MAX_LENGTH)
}
