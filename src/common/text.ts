/** What foreign text is drawn from; whatever isn't one of ours stays text. */
export type TextPiece
  = | { kind: 'text', text: string }
    | { kind: 'break' }
    | { kind: 'face', code: string, url: string }
    | { kind: 'link', text: string, address: string }
    | { kind: 'phone', text: string }

export function splitText(text: string, _links = false): TextPiece[] {
  return text.split('\n').flatMap((line, index): TextPiece[] => [
    ...index ? [{ kind: 'break' } as const] : [],
    { kind: 'text', text: line },
  ])
}
