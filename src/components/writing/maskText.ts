import { replace } from '@/common/texts/masks'
import { splitText } from '@/common/texts/text'

/** Hides sensitive words in what was typed; faces and addresses stay whole. */
export function maskText(text: string): string {
  return splitText(text, true).map((piece) => {
    if (piece.kind === 'text')
      return replace(piece.text)
    if (piece.kind === 'break')
      return '\n'
    return piece.kind === 'face' ? piece.code : piece.text
  }).join('')
}
