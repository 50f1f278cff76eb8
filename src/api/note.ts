/*
 * Lists, saves and deletes the user's favourites. Saving and deleting both come back to the list,
 * which shows whether a write took effect when that is in doubt.
 */
import type { Id } from '@/common/ids'
import type { Favourite } from '@/wire/note'
import { sameId } from '@/common/ids'
import { list } from '@/common/schema'
import { favourite } from '@/wire/note'
import { ajax } from './client'
import { findCreatedRecordIn, forgetAttempts, forgetAttemptsAfterDeletion, hashText } from './writes/pendingWrites'

/**
 * Fetches the user's favourites. Pending writes of favourites are cleared, because the user can now see whether they
 * were saved.
 */
export async function findCollects() {
  const favourites = await ajax({ reads: list(favourite), url: '/note/list', needToken: true })
  // Runs only once the list has arrived: a failed fetch throws before this and leaves the pending
  // writes as they were.
  forgetAttempts('favourite')
  return favourites
}
export const findCollect = (id: Id) => ajax({ reads: favourite, url: `/note/${id}`, needToken: true })
export const collect = (message: Pick<Favourite, 'format' | 'content' | 'extra'>) => ajax({ url: '/note/copy', method: 'POST', data: message, isJson: true, needToken: true, makes: {
  what: `favourite ${hashText(message.content)}`,
  mark: message.content,
  // Fetching the list clears the pending favourites as well, so the comparison relies on the
  // `earlier` passed in.
  findExisting: async earlier => findCreatedRecordIn((await findCollects()).data.map(({ content, createTime }) => ({ text: content, createTime })), earlier) && { question: '' },
} })
/**
 * Done means that a fresh list lacks this id, so a favourite that was already gone counts as
 * deleted.
 */
export const delCollect = (id: Id) => forgetAttemptsAfterDeletion('favourite', ajax({ url: `/note/${id}`, method: 'DELETE', needToken: true, isDone: async () => !(await findCollects()).data.some(one => sameId(one.id, id)) }))
