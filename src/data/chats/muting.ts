import type { ChatKind, DisturbRow } from '../types'
import type { Id } from '@/common/ids'
import type { Database } from '@/db/engine'
import { GroupTable, OfficialTable, UserTable } from '@/db/contactTables'
import { DisturbTable, ReplyTable } from '@/db/messageTables'
import { insert, remove, select, update } from '@/db/records'
import { database } from '@/db/session'
import { MUTED } from '@/wire/notification'

export function findDisturbs(db = database()): Promise<DisturbRow[]> {
  return select(DisturbTable, {}, db)
}

/** Mutes one target of a kind, or lets it sound again: in the list of the muted, on its record and on its chat. */
function muting(kind: ChatKind & keyof typeof MUTED, editRecord: (id: Id, disturb: 0 | 1, tx: Database) => Promise<unknown> = async () => {}) {
  return (targetId: Id, disturb: 0 | 1, db = database()): Promise<void> => db.transaction(async (tx) => {
    const target = { targetId, type: MUTED[kind] }
    await remove(DisturbTable, target, tx)
    if (disturb)
      await insert(DisturbTable, [target], tx)
    await editRecord(targetId, disturb, tx)
    // Notices come from one source, whatever its id.
    await update(ReplyTable, kind === 'system' ? { type: kind } : { type: kind, sender: targetId }, { disturb }, tx)
  })
}

export const setUserDisturb = muting('chat', (id, disturb, tx) => update(UserTable, { id }, { disturb }, tx))
export const setGroupDisturb = muting('group', (id, disturb, tx) => update(GroupTable, { id }, { disturb }, tx))
export const setSystemDisturb = muting('system')
export const setMicroDisturb = muting('official', (id, disturb, tx) => update(OfficialTable, { id }, { disturb }, tx))
