import type { Id } from '@/common/ids'
import { deleteUserDisturb, setUserDisturb } from '@/api/notification'
import * as muting from '@/data/chats/muting'
import { database } from '@/db/currentDatabase'
import { MUTE_TYPE } from '@/wire/notification'

const SAVE_MUTE_STATE = {
  chat: muting.setUserDisturb,
  group: muting.setGroupDisturb,
  system: muting.setSystemDisturb,
  official: muting.setMicroDisturb,
} as const

/** Mutes or unmutes a chat's notifications: first on the server, which sends them, then on this device. */
export async function setChatMuted(kind: keyof typeof SAVE_MUTE_STATE, id: Id, muted: boolean): Promise<void> {
  const db = database()
  await (muted ? setUserDisturb : deleteUserDisturb)(id, MUTE_TYPE[kind])
  await SAVE_MUTE_STATE[kind](id, muted ? 1 : 0, db)
}
