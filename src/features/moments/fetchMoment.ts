import type { Id } from '@/common/ids'
import { isRefusal } from '@/api/client'
import { getFzCom, getFzD } from '@/api/moment'
import { findMoment, insertComment, insertFzList } from '@/data/moments'
import { database } from '@/db/currentDatabase'

/** The functions in this file store what the server returns, and return false if it no longer exists. */

/**
 * Reloads a moment with its comments. Deletes comments that the server no longer has, except for those added during the
 * request.
 */
export async function fetchMoment(id: Id): Promise<boolean> {
  const db = database()
  const stored = await findMoment(id, db)
  const moment = await getFzD(id).then(({ data }) => data, (error) => {
    if (!isRefusal(error))
      throw error
  })
  await insertFzList(moment ? [moment] : [], { stored: stored ? [stored] : [], deleted: moment ? [] : [id] }, db)
  return !!moment
}

export async function fetchComment(id: Id): Promise<boolean> {
  const db = database()
  const { data } = await getFzCom(id)
  if (data)
    await insertComment([data], db)
  return !!data
}
