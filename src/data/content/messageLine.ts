import type { MessageRow } from '../types'
import type { TextPiece } from '@/common/texts/splitText'
import { readJson } from '@/common/json'
import { readFields } from '@/common/schema'
import { splitText } from '@/common/texts/splitText'
import { FORMAT, formatNameOf, labelOfFormat } from '@/wire/formats'

type Content = Pick<MessageRow, 'format' | 'content'>

/** The text of a message. Unknown formats, sent by newer versions of the app, get a placeholder instead of their JSON. */
export const textOrPlaceholder = ({ format, content }: Content): string =>
  !formatNameOf(format) && readJson(content) ? '[暂不支持的消息]' : content

function shortTextOf(message: Content): string {
  const { format, content } = message
  if (format === FORMAT.emoticon)
    return `[${readFields(content, { name: 'name' })?.name ?? '表情'}]`
  return labelOfFormat(format) ?? textOrPlaceholder(message)
}

/** A line never shows more characters. */
const MAX_LENGTH = 300

/** Creates one line with the author and the text of a message, or its kind in brackets. */
export const createLineWithAuthor = (author: string, message: Content): TextPiece[] =>
  [{ kind: 'text', text: `${author}: ` }, ...splitText(shortTextOf(message).slice(0, MAX_LENGTH).replace(/\s*\n\s*/g, ' '))]
