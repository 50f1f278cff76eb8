import type { MessageRow } from '@/data/types'
import type { Favourite } from '@/wire/note'
import { pickFieldsFromJson } from '@/common/schema'
import { createMessageRowWithDefaults } from '@/data/messages/messageRow'
import { FORMAT } from '@/wire/formats'
import { ACTION } from '@/wire/packets'

/** Turns a favourite back into a message, so that the chat's components can display it and it can be forwarded. */
export const favouriteToMessage = ({ id, format, content, createTime }: Favourite): MessageRow =>
  createMessageRowWithDefaults({ id, action: ACTION.message, sender: 0, extra: 0, name: '', format: Number(format), content, timestamp: Number(createTime) })

/** The name of the person who wrote the saved message; '' if unknown */
export const authorNameOfFavourite = ({ extra }: Favourite): string => pickFieldsFromJson(extra, { subtitle: 'name' })?.subtitle ?? ''

/** The text in which a search finds a favourite: everything that its card displays, in lower case */
export function searchTextOf(favourite: Favourite): string {
  const { format, content } = favourite
  const fields = Number(format) === FORMAT.text ? { content } : pickFieldsFromJson(content, { name: 'name', address: 'name', title: 'name', url: 'name' })
  return [...Object.values(fields ?? {}), authorNameOfFavourite(favourite)].join('\n').toLowerCase()
}
