import type { MessageRow } from '../types'
import type { TextPiece } from '@/common/texts/text'
import { readJson } from '@/common/json'
import { readFields } from '@/common/read'
import { splitText } from '@/common/texts/text'
import { FORMAT, formatName, labelOfFormat } from '@/wire/formats'

type Content = Pick<MessageRow, 'format' | 'content'>

/** A newer app may send kinds that this one doesn't know; their JSON is nothing to read. */
export const saidIn = ({ format, content }: Content): string =>
  !formatName(format) && readJson(content) ? '[暂不支持的消息]' : content

function briefOf(message: Content): string {
  const { format, content } = message
  if (format === FORMAT.emoticon)
    return `[${readFields(content, { name: 'name' })?.name ?? '表情'}]`
  return labelOfFormat(format) ?? saidIn(message)
}

/** One line shows less. */
const LONGEST = 300

/** What a message is, in one line behind its author: its text, or its kind in brackets. */
export const briefLine = (author: string, message: Content): TextPiece[] =>
  [{ kind: 'text', text: `${author}: ` }, ...splitText(briefOf(message).slice(0, LONGEST).replace(/\s*\n\s*/g, ' '))]
