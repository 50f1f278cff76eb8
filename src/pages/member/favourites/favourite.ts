import type { MessageRow } from '@/data/types'
import type { Favourite } from '@/wire/note'
import { readFields } from '@/common/read'
import { asRow } from '@/features/forwarding/handOn'
import { FORMAT } from '@/wire/formats'
import { ACTION } from '@/wire/packets'

/** A favourite as the message that it was */
export const rowOf = ({ id, format, content, createTime }: Favourite): MessageRow =>
  asRow({ id, action: ACTION.message, sender: 0, extra: 0, name: '', format: Number(format), content, timestamp: Number(createTime) })

/** Who wrote it */
export const authorOf = ({ extra }: Favourite): string => readFields(extra, { subtitle: 'name' })?.subtitle ?? ''

/** What can be read on its card: it is found by nothing else. */
export function seenText(favourite: Favourite): string {
  const { format, content } = favourite
  const fields = Number(format) === FORMAT.text ? { content } : readFields(content, { name: 'name', address: 'name', title: 'name', url: 'name' })
  return [...Object.values(fields ?? {}), authorOf(favourite)].join('\n').toLowerCase()
}
