import type { MessageRow } from '../types'
import type { TextPiece } from '@/common/texts/splitByEmojisAndLinks'
import { tryParseJson } from '@/common/json'
import { pickFieldsFromJson } from '@/common/schema'
import { splitByEmojisAndLinks } from '@/common/texts/splitByEmojisAndLinks'
import { FORMAT, messageFormatNameOf, quoteLabelOf } from '@/wire/formats'

type Content = Pick<MessageRow, 'format' | 'content'>

/** Returns the content of a message, or a placeholder for JSON in a format that only newer versions of the app know. */
export const replaceUnsupportedContent = ({ format, content }: Content): string =>
  !messageFormatNameOf(format) && tryParseJson(content) ? '[暂不支持的消息]' : content

function shortTextOf(message: Content): string {
  const { format, content } = message
  if (format === FORMAT.emoticon)
    return `[${pickFieldsFromJson(content, { name: 'name' })?.name ?? '表情'}]`
  return quoteLabelOf(format) ?? replaceUnsupportedContent(message)
}

/** Longest text in one line, in characters */
const MAX_LENGTH = 300

/**
 * Creates one line with the author's name and the message: its text, or a label such as "[图片]" for other formats. Used
 * above the input field when replying, and for forwarded records; the chat list and sent replies use `lastMessage`.
 */
export const createQuoteLine = (author: string, message: Content): TextPiece[] =>
  [{ kind: 'text', text: `${author}: ` }, ...splitByEmojisAndLinks(shortTextOf(message).slice(0, MAX_LENGTH).replace(/\s*\n\s*/g, ' '))]
