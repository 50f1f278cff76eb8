import type { MeetingRoomInfo } from '@/wire/livekit'
import type { CallMemberMap } from '@/wire/webrtc'
import { serverNow } from '@/common/time/serverTime'
import { findCallRoomTag, inserCall, updateCall } from '@/data/messages/calls'
import { database } from '@/db/currentDatabase'
import { useUser } from '@/store/user'
import { ACTION } from '@/wire/packets'

/** The value of `action` that marks meetings in the `Calls` table, which they share with group calls */
export const MEETING_ACTION = ACTION.meetingRings

export interface MeetingRecord {
  /** The meeting's number, which people enter to join */
  roomTag: string
  /** The host's user id */
  uid: number
  name: string
  /** The attendees' names by user id. The host is always added. */
  member: CallMemberMap
  isUnread?: boolean
  /** `callTime`: how long the user attended. `enterTime`: when the user joined */
  callTime?: string
  enterTime?: string
  title?: string
  description?: string
  /** The planned start; empty for quick meetings */
  dueTime?: string
}

/**
 * Saves the record of a meeting. If there is one already, for example because the user left and returned, updates it.
 */
export async function createLivekitMessage({ roomTag, uid, name, member, isUnread, callTime = '', enterTime = '', title = '', description = '', dueTime = '' }: MeetingRecord): Promise<void> {
  const db = database()
  const existing = await findCallRoomTag(roomTag, db)
  // If the new record has no title, description or planned start, keeps the saved one.
  const details = {
    title: title || existing?.title || '',
    description: description || existing?.description || '',
    dueTime: dueTime || existing?.dueTime || '',
  }
  const record = {
    ...details,
    receiver: db.userId,
    sender: uid,
    video: 0,
    audio: 0,
    type: details.dueTime ? 'order' : 'quick',
    content: '',
    memberList: JSON.stringify({ [uid]: name, ...member }),
    action: MEETING_ACTION,
    format: 0,
    unread: isUnread ? 1 : 0,
    extra: roomTag,
    enterTime,
    callTime,
    createTime: serverNow(),
  }
  if (existing)
    await updateCall(existing.id, record, db)
  else
    await inserCall(record, db)
}

/**
 * Saves a meeting that the user hasn't attended in the list, where it can still be joined. Keeps the existing record if
 * the user has attended it before.
 */
export async function saveUnattendedMeeting(info: MeetingRoomInfo): Promise<void> {
  const { tag, member } = info
  const { id, name } = useUser().user!
  if (!await findCallRoomTag(tag))
    await createLivekitMessage({ ...info, roomTag: tag, member: { [id]: name, ...member }, callTime: '00:00:00' })
}
