import type { Id } from '@/common/ids'
import { deleteUserDisturb, setUserDisturb } from '@/api/notification'
import * as muting from '@/data/chats/muting'
import { database } from '@/db/session'

const KINDS = {
  chat: { type: 1, keep: muting.setUserDisturb },
  group: { type: 2, keep: muting.setGroupDisturb },
  system: { type: 3, keep: muting.setSystemDisturb },
  official: { type: 4, keep: muting.setMicroDisturb },
} as const

/** Mutes a chat, or lets it sound again: at the server, which sends the notices, then here. */
export async function muteChat(kind: keyof typeof KINDS, id: Id, muted: boolean): Promise<void> {
  const db = database()
  const { type, keep } = KINDS[kind]
  await (muted ? setUserDisturb : deleteUserDisturb)(id, type)
  await keep(id, muted ? 1 : 0, db)
}
