import type { Id } from '@/common/ids'
import { isRefusal } from '@/api/client'
import { getFzCom, getFzD } from '@/api/moment'
import { findMoment, insertComment, insertFzList } from '@/data/moments'
import { database } from '@/db/currentDatabase'

/**
 * Updates a stored moment and its comments from the server. Deletes what the server no longer has, except for comments
 * that were added during the request. Returns false if the moment itself no longer exists.
 */
export async function syncMoment(id: Id): Promise<boolean> {
  const db = database()
  const stored = await findMoment(id, db)
  const moment = await getFzD(id).then(({ data }) => data, (error) => {
    if (!isRefusal(error))
      throw error
  })
  await insertFzList(moment ? [moment] : [], { stored: stored ? [stored] : [], deleted: moment ? [] : [id] }, db)
  return !!moment
}

export async function fetchAndStoreComment(id: Id): Promise<boolean> {
  const db = database()
  const { data } = await getFzCom(id)
  if (data)
    await insertComment([data], db)
  return !!data
}
