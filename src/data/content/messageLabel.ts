import type { MessageRow } from '../types'
import { readFields } from '@/common/foreign'
import { FORMAT, labelOfFormat } from './formats'

/** What a message is, in one line without its author: its text, or its kind in brackets. */
export function briefOf({ format, content }: Pick<MessageRow, 'format' | 'content'>): string {
  if (format === FORMAT.emoticon)
    return `[${readFields(content, { name: 'text' })?.name ?? '表情'}]`
  return labelOfFormat(format) ?? content
}
