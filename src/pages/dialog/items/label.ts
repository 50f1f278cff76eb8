import type { MessageRow } from '@/data/types'
import { readJson } from '@/common/json'

const LABELS: Record<number, string> = {
  1: '[图片]',
  2: '[语音]',
  3: '[视频]',
  4: '[文件]',
  5: '[位置]',
  6: '[图文]',
  7: '[多图文]',
  14: '[名片]',
  18: '[公众号]',
  30: '[会议]',
  60: '[直播]',
  61: '[线下商户]',
  62: '[工分红包]',
  63: '[工分红包]',
  64: '[Orvane公益]',
  65: '[工分大转盘]',
  66: '[动态]',
  67: '[酒店民宿]',
  68: '[Orvane闲置]',
  69: '[直播预告]',
  70: '[聊天记录]',
  71: '[商品]',
  72: '[商品订单]',
  73: '[工分商品]',
}

const EMOTICON = 15

/** What a message is, in one line without its author: its text, or its kind in brackets. */
export function labelOf({ format, content }: Pick<MessageRow, 'format' | 'content'>): string {
  if (format === EMOTICON)
    return `[${readJson<{ name?: string }>(content)?.name ?? '表情'}]`
  return LABELS[format] ?? content
}
