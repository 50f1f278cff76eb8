import { replace } from '@/common/texts/masks'
import { splitText } from '@/common/texts/splitText'

/** Masks offensive words in a text written by the user, except in emoji codes and URLs. */
export function maskOffensiveWords(text: string): string {
  return splitText(text, true).map((piece) => {
    if (piece.kind === 'text')
      return replace(piece.text)
    if (piece.kind === 'break')
      return '\n'
    return piece.kind === 'face' ? piece.code : piece.text
  }).join('')
}
