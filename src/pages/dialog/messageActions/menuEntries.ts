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
import { isShownAsNotice } from '@/data/content/messageKinds'
import { isLocalOnlyMessage, isOwnMessage } from '@/data/people/authors'
import { canForward } from '@/features/forwarding/forwardedMessages'
import { messageFormatNameOf } from '@/wire/formats'
import { ACTION, isCallPacket } from '@/wire/packets'

/** All entries that a message's menu can have, in the order in which they are displayed */
export const MENU_ENTRIES = {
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

export type ActionName = keyof typeof MENU_ENTRIES

export interface UserRights {
  /** Whether the user owns or manages the group */
  isManaging: boolean
  /** Whether the user may write in this chat, which quoting a message requires */
  canWrite: boolean
}

/**
 * Messages that are cards of app features, such as live rooms. Only their author can recall them, and only in a chat
 * between two people. Nobody can save them as favourites.
 */
const FEATURE_CARDS = new Set<FormatName | undefined>(['liveRoom', 'merchant', 'charity', 'wheel', 'dynamic', 'hotel', 'idleGoods', 'foreshow'])
const NOT_COLLECTABLE = new Set<FormatName | undefined>(['account', 'person', 'emoticon', 'voice'])

/** Returns the entries for a message, in the order of the menu; none if the message has no menu. */
export function menuEntriesFor(row: MessageRow, { isManaging, canWrite }: UserRights): ActionName[] {
  const kind = messageFormatNameOf(row.format)
  const isAuthor = isOwnMessage(row)
  const isCall = isCallPacket(row)
  if (row.action === ACTION.systemNotice || kind === 'redPacket' || isShownAsNotice(row))
    return []
  // A message that the server doesn't have can't be recalled, quoted or transcribed.
  const isOnServer = !isLocalOnlyMessage(row)
  const entries: Record<ActionName, boolean> = {
    copy: kind === 'text' && !isCall,
    remove: true,
    forward: canForward(row),
    recall: isOnServer && kind !== 'voice' && (FEATURE_CARDS.has(kind) ? isAuthor && row.type === 'chat' : isAuthor || (isManaging && row.type === 'group')),
    collect: canForward(row) && !NOT_COLLECTABLE.has(kind) && !FEATURE_CARDS.has(kind),
    check: true,
    download: kind === 'video',
    convertText: isOnServer && kind === 'voice',
    cite: isOnServer && canWrite && !isCall,
  }
  return (Object.keys(MENU_ENTRIES) as ActionName[]).filter(name => entries[name])
}
