import type { Id } from '@/common/ids'
import { deleteUserDisturb, setUserDisturb } from '@/api/notification'
import * as muting from '@/data/chats/muting'
import { database } from '@/db/session'
import { MUTED } from '@/wire/notification'

const KEEP = {
  chat: muting.setUserDisturb,
  group: muting.setGroupDisturb,
  system: muting.setSystemDisturb,
  official: muting.setMicroDisturb,
} as const

/** Mutes a chat, or lets it sound again: at the server, which sends the notices, then here. */
export async function muteChat(kind: keyof typeof KEEP, id: Id, muted: boolean): Promise<void> {
  const db = database()
  await (muted ? setUserDisturb : deleteUserDisturb)(id, MUTED[kind])
  await KEEP[kind](id, muted ? 1 : 0, db)
}
