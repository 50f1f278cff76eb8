import type { ChatKind, DisturbRow } from '../types'
import type { Id } from '@/common/ids'
import type { Database } from '@/db/database'
import { GroupTable, OfficialTable, UserTable } from '@/db/contactTables'
import { database } from '@/db/currentDatabase'
import { DisturbTable, ReplyTable } from '@/db/messageTables'
import { insert, remove, select, update } from '@/db/queries'
import { MUTE_TYPE } from '@/wire/notification'

export function findDisturbs(db = database()): Promise<DisturbRow[]> {
  return select(DisturbTable, {}, db)
}

/** Creates a function that mutes or unmutes a chat of the given kind, in every table that stores this setting. */
function createMuteSetter(kind: ChatKind & keyof typeof MUTE_TYPE, editRecord: (id: Id, disturb: 0 | 1, tx: Database) => Promise<unknown> = async () => {}) {
  return (targetId: Id, disturb: 0 | 1, db = database()): Promise<void> => db.transaction(async (tx) => {
    const target = { targetId, type: MUTE_TYPE[kind] }
    await remove(DisturbTable, target, tx)
    if (disturb)
      await insert(DisturbTable, [target], tx)
    await editRecord(targetId, disturb, tx)
    // All system notices are in one chat, so it is found without the id.
    await update(ReplyTable, kind === 'system' ? { type: kind } : { type: kind, sender: targetId }, { disturb }, tx)
  })
}

export const setUserDisturb = createMuteSetter('chat', (id, disturb, tx) => update(UserTable, { id }, { disturb }, tx))
export const setGroupDisturb = createMuteSetter('group', (id, disturb, tx) => update(GroupTable, { id }, { disturb }, tx))
export const setSystemDisturb = createMuteSetter('system')
export const setMicroDisturb = createMuteSetter('official', (id, disturb, tx) => update(OfficialTable, { id }, { disturb }, tx))
