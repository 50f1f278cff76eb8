import type { MessageRow } from '@/data/types'
import type { Favourite } from '@/wire/note'
import { readFields } from '@/common/schema'
import { toMessageRow } from '@/features/forwarding/forwardedMessages'
import { FORMAT } from '@/wire/formats'
import { ACTION } from '@/wire/packets'

/** Turns a favourite back into a message, so that the chat's components can display it. */
export const favouriteToMessage = ({ id, format, content, createTime }: Favourite): MessageRow =>
  toMessageRow({ id, action: ACTION.message, sender: 0, extra: 0, name: '', format: Number(format), content, timestamp: Number(createTime) })

/** The name of the message's original author */
export const authorOf = ({ extra }: Favourite): string => readFields(extra, { subtitle: 'name' })?.subtitle ?? ''

/** The searchable text of a favourite: everything that its card displays */
export function searchTextOf(favourite: Favourite): string {
  const { format, content } = favourite
  const fields = Number(format) === FORMAT.text ? { content } : readFields(content, { name: 'name', address: 'name', title: 'name', url: 'name' })
  return [...Object.values(fields ?? {}), authorOf(favourite)].join('\n').toLowerCase()
}
