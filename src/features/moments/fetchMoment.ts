import type { Id } from '@/common/ids'
import { getFzCom, getFzD } from '@/api/moment'
import { insertComment, insertFzList } from '@/data/moments'
import { database } from '@/db/session'

/** Each stores what the server gives, and answers whether it gives anything: what isn't there any more is gone. */

export async function fetchMoment(id: Id): Promise<boolean> {
  const db = database()
  const { data } = await getFzD(id)
  if (data)
    await insertFzList([data], undefined, db)
  return !!data
}

export async function fetchEntry(id: Id): Promise<boolean> {
  const db = database()
  const { data } = await getFzCom(id)
  if (data)
    await insertComment([data], db)
  return !!data
}
