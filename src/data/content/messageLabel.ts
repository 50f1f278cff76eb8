import type { MessageRow } from '../types'
import { readFields } from '@/common/foreign'
import { readJson } from '@/common/json'
import { FORMAT, formatName, labelOfFormat } from './formats'

type Content = Pick<MessageRow, 'format' | 'content'>

/** A newer app may send kinds that this one doesn't know; their JSON is nothing to read. */
export const saidIn = ({ format, content }: Content): string =>
  !formatName(format) && readJson(content) ? '[暂不支持的消息]' : content

/** What a message is, in one line without its author: its text, or its kind in brackets. */
export function briefOf(message: Content): string {
  const { format, content } = message
  if (format === FORMAT.emoticon)
    return `[${readFields(content, { name: 'text' })?.name ?? '表情'}]`
  return labelOfFormat(format) ?? saidIn(message)
}
