import { replace } from '@/common/texts/masks'
import { splitByEmojisAndLinks } from '@/common/texts/splitByEmojisAndLinks'

/** Masks offensive words in a text written by the user, except in emoji codes and URLs. */
export function maskOffensiveWords(text: string): string {
  return splitByEmojisAndLinks(text, true).map((piece) => {
    if (piece.kind === 'text')
      return replace(piece.text)
    if (piece.kind === 'break')
      return '\n'
    return piece.kind === 'face' ? piece.code : piece.text
  }).join('')
}
