/** A stretch of a text; `found` where it is what was searched for */
export interface FoundPiece {
  text: string
  found: boolean
}

/** Looks for a keyword as it is typed: no sign of it means anything else, and capital letters count as small ones. */
export function markFound(text: string, keyword: string): FoundPiece[] {
  const wanted = keyword.toLowerCase()
  const lower = text.toLowerCase()
  // Some letters become two when they are made small: then no place of the one text is one of the other.
  const searched = lower.length === text.length ? lower : text
  const pieces: FoundPiece[] = []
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

/** So much stands before the keyword in a row of one line: it is in sight on small phones and in large type too. */
const BEFORE = 6
const SHOWN = 120

/** The part of a long text that shows its first hit */
export function aroundFound(text: string, keyword: string): string {
  const at = text.toLowerCase().indexOf(keyword.toLowerCase())
  const from = at > BEFORE * 1.5 ? at - BEFORE : 0
  return (from ? '…' : '') + text.slice(from, from + SHOWN)
}
