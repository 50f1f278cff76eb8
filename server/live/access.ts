import type { Broadcast } from '../world/live'
import { BANNED_FROM_ROOM, ROOM_OVER, ROOM_VISIBILITY } from '@/wire/live'
import { Refusal } from '../refusal'
import { currentBroadcastOf, findRoomBan, findRoomManager } from '../world/live'
import { findBlock, users } from '../world/people'

export const BROADCAST_OVER = '直播已结束'

export const isSuperUser = (uid: number) => !!users.get(uid)?.isSuperUser
/** Whether the anchor has made the user a manager. The anchor isn't one: `canModerateRoom` includes both. */
export const isRoomManager = (anchor: number, uid: number) => !!findRoomManager(anchor, uid)
/**
 * Whether the user is the room's anchor, a manager or a super user. Managers can't moderate these, and nobody can
 * disable their chat.
 */
export const isRoomStaff = (anchor: number, uid: number) => uid === anchor || isRoomManager(anchor, uid) || isSuperUser(uid)

/** Whether the user was banned from the anchor's room, or the anchor has blocked the user everywhere */
export const isBannedFromRoom = (anchor: number, uid: number) => !!findRoomBan(anchor, uid) || !!findBlock(anchor, uid)

/** Whether the user may see the room in lists and open its details */
export function canSeeRoomInfo(uid: number, { uid: anchor, viewAuthority, uidList }: Readonly<Broadcast>): boolean {
  if (uid === anchor || isSuperUser(uid))
    return true
  return !isBannedFromRoom(anchor, uid) && (viewAuthority !== ROOM_VISIBILITY.chosen || uidList.includes(uid))
}

/** Returns the anchor's current broadcast; throws when it's over or the user may not see it. */
export function ensureBroadcastVisible(uid: number, anchor: number): Readonly<Broadcast> {
  const broadcast = currentBroadcastOf(anchor)
  if (!broadcast)
    throw new Refusal(BROADCAST_OVER, ROOM_OVER)
  if (!canSeeRoomInfo(uid, broadcast))
    throw new Refusal(isBannedFromRoom(anchor, uid) ? '您已被主播拉黑' : '主播设置了部分人可见', BANNED_FROM_ROOM)
  return broadcast
}

export const canEnterWithoutPassword = (uid: number, { uid: anchor, viewAuthority, passed }: Readonly<Broadcast>) =>
  viewAuthority !== ROOM_VISIBILITY.password || uid === anchor || isSuperUser(uid) || passed.includes(uid)

/** Like `ensureBroadcastVisible`, but also throws when the user still has to enter the room's password. */
export function ensureCanEnterRoom(uid: number, anchor: number): Readonly<Broadcast> {
  const broadcast = ensureBroadcastVisible(uid, anchor)
  if (!canEnterWithoutPassword(uid, broadcast))
    throw new Refusal('请先输入直播密码', BANNED_FROM_ROOM)
  return broadcast
}
