import type { Id } from '@/common/ids'
import { isRefusal } from '@/api/client'
import { getFzCom, getFzD } from '@/api/moment'
import { findMoment, insertComment, insertFzList } from '@/data/moments'
import { database } from '@/db/session'

/** Each stores what the server gives, and answers whether it gives anything: what isn't there any more is gone. */

/** What was said under it and isn't there any more goes as well. What has come since the question stays. */
export async function fetchMoment(id: Id): Promise<boolean> {
  const db = database()
  const known = await findMoment(id, db)
  const moment = await getFzD(id).then(({ data }) => data, (error) => {
    if (!isRefusal(error))
      throw error
  })
  await insertFzList(moment ? [moment] : [], { known: known ? [known] : [], gone: moment ? [] : [id] }, db)
  return !!moment
}

export async function fetchEntry(id: Id): Promise<boolean> {
  const db = database()
  const { data } = await getFzCom(id)
  if (data)
    await insertComment([data], db)
  return !!data
}
