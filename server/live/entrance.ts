import type { Broadcast } from '../world/live'
import { ROOM_OVER, SHUT_OUT, VIEWERS } from '@/wire/live'
import { Refusal } from '../refusal'
import { findManager, findShutOut, roomOf } from '../world/live'
import { users } from '../world/people'

export const OVER = '直播已结束'

export const isSuperUser = (uid: number) => !!users.get(uid)?.isSuperUser
export const manages = (anchor: number, uid: number) => !!findManager(anchor, uid)
/** Whom nobody in the room may silence or throw out */
export const isSafe = (anchor: number, uid: number) => uid === anchor || manages(anchor, uid) || isSuperUser(uid)

/** Whether the room is one for this user at all: it stands in his lists, and its record is his to read. */
export function isFor(uid: number, { uid: anchor, viewAuthority, uidList }: Readonly<Broadcast>): boolean {
  if (uid === anchor || isSuperUser(uid))
    return true
  return !findShutOut(anchor, uid) && (viewAuthority !== VIEWERS.chosen || uidList.includes(uid))
}

/** The room on air of this anchor, as far as the user may know of it */
export function openTo(uid: number, anchor: number): Readonly<Broadcast> {
  const broadcast = roomOf(anchor)
  if (!broadcast)
    throw new Refusal(OVER, ROOM_OVER)
  if (!isFor(uid, broadcast))
    throw new Refusal(findShutOut(anchor, uid) ? '您已被主播拉黑' : '主播设置了部分人可见', SHUT_OUT)
  return broadcast
}

export const knowsPassword = (uid: number, { uid: anchor, viewAuthority, passed }: Readonly<Broadcast>) =>
  viewAuthority !== VIEWERS.password || uid === anchor || isSuperUser(uid) || passed.includes(uid)

/** The same, for whoever goes in */
export function mayEnter(uid: number, anchor: number): Readonly<Broadcast> {
  const broadcast = openTo(uid, anchor)
  if (!knowsPassword(uid, broadcast))
    throw new Refusal('请先输入直播密码', SHUT_OUT)
  return broadcast
}
