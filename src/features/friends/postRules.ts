/*
 * Switches a post rule for one person on or off, first on the server and then in the local
 * database, so a rejected request changes no local row.
 */
import type { Id } from '@/common/ids'
import { setPermissionTargetId } from '@/api/account'
import { addMomentByUser, delMomentByUser } from '@/data/people/users'
import { database } from '@/db/currentDatabase'
import { emitAppEvent } from '@/frame/appEvents'
import { POST_RULE } from '@/wire/account'

export async function setPostsHidden(id: Id, rule: keyof typeof POST_RULE, on: boolean): Promise<void> {
  const db = database()
  const type = POST_RULE[rule]
  await setPermissionTargetId(on ? 'POST' : 'DELETE', id, type)
  // Joins the digits: id 12 with a type of 3 would give 123. Removal relies on getting the same
  // key.
  const row = Number(`${id}${type}`)
  await (on ? addMomentByUser([{ id: row, type, targetId: Number(id), name: rule }], db) : delMomentByUser(row, db))
  if (on && rule === 'ignored')
    emitAppEvent('authorBlocked', Number(id))
}
