import type { Id } from '@/common/ids'
import { setPermissionTargetId } from '@/api/account'
import { addMomentByUser, delMomentByUser } from '@/data/people/users'
import { database } from '@/db/session'
import { raise } from '@/frame/news'

/** `blacked` keeps the user's posts from a person, `ignored` a person's posts from the user; the numbers are the server's. */
export const RULE = { blacked: 0, ignored: 1 } as const

export async function setPostRule(id: Id, rule: keyof typeof RULE, on: boolean): Promise<void> {
  const db = database()
  const type = RULE[rule]
  await setPermissionTargetId(on ? 'POST' : 'DELETE', id, type)
  const row = Number(`${id}${type}`)
  await (on ? addMomentByUser([{ id: row, type, targetId: Number(id), name: rule }], db) : delMomentByUser(row, db))
  if (on && rule === 'ignored')
    raise('authorShutOut', Number(id))
}
