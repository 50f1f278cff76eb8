import type { Component } from 'vue'
import type { MessageRow } from '@/data/types'
import type { FormatName } from '@/wire/formats'
import RecallIcon from '~icons/mingcute/back-2-line'
import CopyIcon from '~icons/mingcute/copy-2-line'
import DeleteIcon from '~icons/mingcute/delete-2-line'
import DownloadIcon from '~icons/mingcute/download-2-line'
import CheckIcon from '~icons/mingcute/multiselect-line'
import QuoteIcon from '~icons/mingcute/quote-left-line'
import ForwardIcon from '~icons/mingcute/share-forward-line'
import CollectIcon from '~icons/mingcute/star-line'
import TextIcon from '~icons/mingcute/text-2-line'
import { isSaid } from '@/data/content/messageLines'
import { isHereOnly, isOwn } from '@/data/people/authors'
import { canHandOn } from '@/features/forwarding/handOn'
import { formatName } from '@/wire/formats'
import { ACTION, isOfCall } from '@/wire/packets'

/** What a held message offers */
export const ENTRIES = {
  copy: { btnName: '复制', icon: CopyIcon },
  remove: { btnName: '删除', icon: DeleteIcon },
  forward: { btnName: '转发', icon: ForwardIcon },
  recall: { btnName: '撤回', icon: RecallIcon },
  collect: { btnName: '收藏', icon: CollectIcon },
  check: { btnName: '多选', icon: CheckIcon },
  download: { btnName: '下载', icon: DownloadIcon },
  convertText: { btnName: '转文字', icon: TextIcon },
  cite: { btnName: '引用', icon: QuoteIcon },
} as const satisfies Record<string, { btnName: string, icon: Component }>

export type ActionName = keyof typeof ENTRIES

export interface Place {
  /** The user owns or manages the group. */
  leads: boolean
  /** The user may write here. */
  writes: boolean
}

/** Cards of the app's features, which belong to whoever shared them */
const CARDS = new Set<FormatName | undefined>(['liveRoom', 'merchant', 'charity', 'wheel', 'dynamic', 'hotel', 'idleGoods', 'foreshow'])
const UNCOLLECTED = new Set<FormatName | undefined>(['account', 'person', 'emoticon', 'voice'])

/** In the order of the menu; none for what offers no menu. */
export function entriesFor(row: MessageRow, { leads, writes }: Place): ActionName[] {
  const kind = formatName(row.format)
  const own = isOwn(row)
  const call = isOfCall(row)
  if (row.action === ACTION.systemNotice || kind === 'redPacket' || !isSaid(row))
    return []
  // Only what the server has can be taken back there, or answered to.
  const sent = !isHereOnly(row)
  const entries: Record<ActionName, boolean> = {
    copy: kind === 'text' && !call,
    remove: true,
    forward: canHandOn(row),
    recall: sent && kind !== 'voice' && (CARDS.has(kind) ? own && row.type === 'chat' : own || (leads && row.type === 'group')),
    collect: canHandOn(row) && !UNCOLLECTED.has(kind) && !CARDS.has(kind),
    check: true,
    download: kind === 'video',
    convertText: sent && kind === 'voice',
    cite: sent && writes && !call,
  }
  return (Object.keys(ENTRIES) as ActionName[]).filter(name => entries[name])
}
