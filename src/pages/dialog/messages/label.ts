import type { MessageRow } from '@/data/types'
import { readJson } from '@/common/json'
import { TAGS } from '@/data/lastMessage'

/** A quote and a handed-on record name some kinds in another way than the list of chats. */
const LABELS: Record<number, string> = {
  ...TAGS,
  4: '[文件]',
  5: '[位置]',
  6: '[图文]',
  7: '[多图文]',
  18: '[公众号]',
  30: '[会议]',
  60: '[直播]',
  61: '[线下商户]',
  62: '[工分红包]',
  63: '[工分红包]',
}

const EMOTICON = 15

/** What a message is, in one line without its author: its text, or its kind in brackets. */
export function briefOf({ format, content }: Pick<MessageRow, 'format' | 'content'>): string {
  if (format === EMOTICON)
    return `[${readJson<{ name?: string }>(content)?.name ?? '表情'}]`
  return LABELS[format] ?? content
}
