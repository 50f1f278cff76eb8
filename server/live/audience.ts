import type { LiveRoomState } from './roomState'
import type { AudiencePacket } from '@/wire/live'
import type { ACTION } from '@/wire/packets'
import { channel } from '../channel'
import { now } from '../clock'
import { broadcastViewersOf, currentBroadcastOf } from '../world/live'
import { nameOf, users } from '../world/people'
import { isSuperUser } from './access'

/** How many viewers' avatars the room's top bar shows */
const MAX_AVATARS = 3

/**
 * Returns the viewers in a live room, sorted by the diamonds they have given. Leaves out the anchor and invisible super
 * users.
 */
export function rankVisibleViewers({ anchor, participants }: LiveRoomState): { uid: number, diamonds: number }[] {
  const given = new Map(broadcastViewersOf(currentBroadcastOf(anchor)?.id ?? 0).map(({ uid, diamonds }) => [uid, diamonds]))
  return [...participants.values()]
    .filter(({ uid, isHidden }) => uid !== anchor && !isHidden)
    .map(({ uid }) => ({ uid, diamonds: given.get(uid) ?? 0 }))
    .sort((one, other) => other.diamonds - one.diamonds)
}

export function summarizeAudience(room: LiveRoomState): Pick<AudiencePacket, 'userInfoList' | 'userSeeTotal' | 'total'> {
  const viewers = rankVisibleViewers(room)
  return {
    userInfoList: viewers.slice(0, MAX_AVATARS).map(({ uid }) => ({ uid, avatar: '' })),
    userSeeTotal: broadcastViewersOf(currentBroadcastOf(room.anchor)?.id ?? 0).length,
    total: viewers.length,
  }
}

type Action = typeof ACTION[keyof typeof ACTION]

/** Sends a packet about a live room to a user. It isn't stored: a user who is offline never gets it. */
export function sendLivePacketToUser(uid: number, action: Action, sender: number, content: object): void {
  channel.sendTransient(uid, { action: String(action), sender: String(sender), receiver: String(uid), content: JSON.stringify(content), timestamp: now() })
}

export function sendLivePacketToRoom({ anchor, participants }: LiveRoomState, action: Action, sender: number, content: object): void {
  for (const uid of new Set([anchor, ...participants.keys()]))
    sendLivePacketToUser(uid, action, sender, content)
}

export function notifyViewerChange(room: LiveRoomState, uid: number, action: typeof ACTION.liveEntered | typeof ACTION.liveLeft): void {
  const name = nameOf(uid)
  const packet: AudiencePacket = { roomId: room.anchor, username: name, name, grade: users.get(uid)?.imGrade ?? 0, isSuperUser: isSuperUser(uid), ...summarizeAudience(room) }
  sendLivePacketToRoom(room, action, uid, packet)
}
